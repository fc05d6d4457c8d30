// Two data files as texts in the library: machine/data.h names them.
    .section .rodata
    .globl machineSchemaText, machineDefaultsText
machineSchemaText:
    .incbin "schema.sql"
    .byte 0
machineDefaultsText:
    .incbin "defaults.json"
    .byte 0
    .section .note.GNU-stack,"",%progbits
