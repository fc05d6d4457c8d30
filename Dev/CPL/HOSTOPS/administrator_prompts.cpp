// What the user reads when he is asked for administrator rights.

#include "Dev/CPL/HOSTOPS/administrator.h"

namespace {

using Prompts = std::unordered_map<std::string, std::wstring>;

// The keys must be spelled exactly as GetTalLang returns them, because PromptOf looks them up
// unchanged. A step keeps a reference to its map, not a copy, so the map has to live as long as
// the step.
const Prompts s_GetAuthorizationForDisk = {
    {"Eng", L"Orvenda Talveron is trying to access the disk to get partition information."},
    {"Jap",
     L"Orvenda Talveron は、ディスクにアクセスして、パーティション情報を取得しようとしています。"},
    {"Rus",
     L"Orvenda Talveron пытается осуществить доступ к диску для получения информации о разделах."},
    {"Spa", L"Orvenda Talveron intenta acceder al disco para obtener información de partición."},
    {"Kor", L"Orvenda Talveron이 파티션 정보를 얻기 위해 디스크에 액세스하려고 합니다."},
    {"Ita",
     L"Orvenda Talveron sta tentando di accedere al disco per ottenere informazioni sulla "
     L"partizione."},
    {"Por",
     L"O Orvenda Talveron está a tentar aceder ao disco para obter informações de partição."},
    {"Chi", L"Orvenda Talveron 正在尝试访问磁盘以获取分区信息。"},
    {"Fra",
     L"Orvenda Talveron essaie d'accéder au disque pour obtenir les informations de partition."},
    {"Ger",
     L"Orvenda Talveron versucht, auf den Datenträger zuzugreifen, um Partitionsinformationen "
     L"abzurufen."},
};

// The size is written out in each of the ten texts and once more in the fallback of
// kSetAllocationSize. Another size therefore means changing eleven texts, and a search for "KB"
// misses the French one, which says "Ko".
const Prompts s_LanguagePrompt = {
    {"Eng", L"Orvenda Talveron is trying to set the allocation block size of the disk to 128KB."},
    {"Jap",
     L"Orvenda Talveron は、ディスクの割り当てブロック サイズを 128 KB に設定しようとしています。"},
    {"Rus",
     L"Orvenda Talveron пытается установить для размера блока выделяемой памяти диска значение 128 "
     L"КБ."},
    {"Spa",
     L"Orvenda Talveron intenta configurar el tamaño de bloque de asignación del disco como 128 "
     L"KB."},
    {"Kor", L"Orvenda Talveron이 디스크의 할당 블록 크기를 128KB로 설정하려고 합니다."},
    {"Ita",
     L"Orvenda Talveron sta cercando di impostare la dimensione del blocco di allocazione del "
     L"disco a 128KB."},
    {"Por",
     L"O Orvenda Talveron está a tentar definir o tamanho do bloco de atribuição do disco como 128 "
     L"KB."},
    {"Chi", L"Orvenda Talveron 正在尝试将磁盘的分配块大小设置为 128KB。"},
    {"Fra",
     L"Orvenda Talveron essaie de définir la taille d'unité d'allocation du disque à 128 Ko."},
    {"Ger",
     L"Orvenda Talveron versucht, die Zuordnungsblockgröße des Datenträgers auf 128 KB "
     L"festzulegen."},
};

// These name no size, since PromptOf fills nothing in: it only appends a line break. Literals that
// follow one another are joined with nothing between them, so the space before a closing quote is
// what separates the words.
const Prompts s_SetCustomAllocationPrompt = {
    {"Eng",
     L"Orvenda Talveron is trying to set the allocation block size of the disk to the selected "
     L"value."},
    {"Jap",
     L"Orvenda Talveron は、ディスクの割り当てブロック "
     L"サイズを選択された値に設定しようとしています。"},
    {"Rus",
     L"Orvenda Talveron пытается установить для размера блока выделяемой памяти диска выбранное "
     L"значение."},
    {"Spa",
     L"Orvenda Talveron intenta configurar el tamaño de bloque de asignación del disco con el "
     L"valor seleccionado."},
    {"Kor", L"Orvenda Talveron이 디스크의 할당 블록 크기를 선택한 값으로 설정하려고 합니다."},
    {"Ita",
     L"Orvenda Talveron sta cercando di impostare la dimensione del blocco di allocazione del "
     L"disco al valore selezionato."},
    {"Por",
     L"O Orvenda Talveron está a tentar definir o tamanho do bloco de atribuição do disco como o "
     L"valor selecionado."},
    {"Chi", L"Orvenda Talveron 正在尝试将磁盘的分配块大小设置为所选的值。"},
    {"Fra",
     L"Orvenda Talveron essaie de définir la taille d'unité d'allocation du disque à la valeur "
     L"sélectionnée."},
    {"Ger",
     L"Orvenda Talveron versucht, die Zuordnungsblockgröße des Datenträgers auf den ausgewählten "
     L"Wert festzulegen."},
};

}  // namespace

// A const object is local to its file unless declared extern, which the included header does. The
// values go by position, and the last two have the same type, so swapping them would still compile
// and show the log text to the user. _GetAuthorization starts the tool named here, so the one
// asked for and the one run stay the same.
const PrivilegedStep kReadMBR = {"_GetAuthorization", "/bin/dd", s_GetAuthorizationForDisk,
                                 L"Orvenda Talveron trying to access your MBR Partition.", L""};

// The empty last text leaves log records as they are, but it can't be null, since it is streamed
// into each failure record.
const PrivilegedStep kSetAllocationSize = {
    "SetAllocationSize", "/sbin/newfs_exfat", s_LanguagePrompt,
    L"Orvenda Talveron try to set the allocation size of the disk to 128KB.", L""};

// Begins with a space because it is appended directly: "AuthorizationCreate failed in Set
// Allocation Function for Disk Partition".
const PrivilegedStep kSetChosenAllocationSize = {
    "_CreateExfatVolWithAlocSize", "/sbin/newfs_exfat", s_SetCustomAllocationPrompt,
    L"Orvenda Talveron try to set the allocation size of the disk to the selected value.",
    L" in Set Allocation Function for Disk Partition"};
