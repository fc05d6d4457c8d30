// A feature's plug-in as the feature module manager sees it, and what the manager lends it.
//
// The plug-in exports CreateNewObject. The manager then calls, on one thread that is this plug-in's
// alone: SetFeatCommObj, RegisterCallBack, InjectHOSTOPSObjToBL, ProcessCmd once for each command,
// and at the end Release. Commands run one after another, in the order in which they were sent.

#pragma once

class ICPLManager;
class IDIM;
class IFEATPOLICY;
class ISILDevIndexList;
class ISILManager;
class ISIM;

// Hands on one message: to the user interfaces that subscribed to `featureId`, or to the service
// when that is the service's own identifier. Any thread may call, several at once. The texts
// (UTF-8) are copied before it returns. It never turns a message into a command.
using FeatMessageCallback = void (*)(const char* featureId, const char* json, bool visible);

class IMutex {
 public:
  virtual ~IMutex() = default;
  virtual void lock() = 0;
  virtual void unlock() = 0;
  virtual bool try_lock() = 0;
};

// What the manager lends to every plug-in. Nothing here is ever null; all of it is valid until the
// plug-in's Release has returned, and belongs to the manager.
class IFeatCommonObjs {
 public:
  virtual ~IFeatCommonObjs() = default;
  virtual IFEATPOLICY* GetFeatPolicy() = 0;
  virtual IDIM* GetDIM() = 0;
  virtual ISIM* GetSIM() = 0;
  virtual ISILManager* GetZORManager() = 0;
  virtual ISILDevIndexList* GetDevIndexList() = 0;
  virtual const ICPLManager* GetCPLManager() = 0;
  // Held by whoever scans for drives. The manager itself never takes it.
  virtual IMutex* GetScanLock() = 0;
};

// A plug-in's object. It ends with Release, never with delete.
class IFeatCommonObj {
 public:
  virtual ~IFeatCommonObj() = default;
  virtual void RegisterCallBack(FeatMessageCallback callback) = 0;
  virtual void PushMessageToFEATMODULES(const char* featureId, const char* json, bool visible) = 0;
  virtual int ProcessCmd(const char* json) = 0;  // 1 done, 2 refused or failed
  virtual void Release() = 0;                    // returns when the plug-in's threads have ended
  virtual const char* GetRespGUID() = 0;         // the feature's identifier, a constant
  virtual const char* GetRespMsg() = 0;
  virtual bool GetRespIsVisibleReq() = 0;
  virtual void SetFeatCommObj(IFeatCommonObjs* objects) = 0;
  virtual void InjectHOSTOPSObjToBL() = 0;
  // 1; 2 while a command still runs beside the others, and the plug-in had better not be exchanged.
  virtual int RequestToCompleteJobToFEATPOLICY() = 0;
  virtual int SendResponseToFEATMODULES() = 0;
  virtual int AskToFEATPOLICY() = 0;
};

// The export of every plug-in: 1 and an object, or another result and `out` untouched.
extern "C" int CreateNewObject(IFeatCommonObj** out);
using CreateFeatureFunction = int (*)(IFeatCommonObj**);
