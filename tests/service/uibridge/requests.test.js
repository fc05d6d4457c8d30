// What each method sends to the service, and what its callback hears.
'use strict';
const assert = require('node:assert/strict');
const {test} = require('node:test');
const {UIBRIDGE, ask, close, macctl, serve, until} = require('../../support/node/mac.js');

const features = [
  '922A863F-0E8E-41EE-BCD4-BAAB64CBCDF4', 'B75048EA-C7F7-4BD3-8016-8C6A4286B7CF',
  '{0143D974-8552-40AB-85C5-887D0D840F6C}', '{1469814A-0338-4699-92DA-4DAFC188A049}',
  '{1E07B29A-BF4B-4BBB-A175-C8A3C12BB9C3}', '{3E0CE986-B0CD-4455-873A-DCF50CA7D99D}',
  '{53260849-44F7-45A1-9E30-C39CC5A28BC9}', '{5F7F0184-9B27-4241-9726-387F1C165AFB}',
  '{76EDAF71-4B68-4E5E-8021-3B196FD1E6B5}', '{7DF693A6-32BA-4220-AF97-B7E817247D92}',
  '{8E788ED3-40D5-4D47-81FE-B7DBF7FD676B}', '{91114E24-AF7D-4A28-BEAC-4476DBED2275}',
  '{D6C30687-BF6E-4714-BE60-2766F0538A6A}', '{E68FF071-2300-4CD7-BC25-6FF2C87C6A72}',
  '{FB16429C-68FC-4D1C-9CF1-9A5FA7EB45EB}', '{24176dd1-e710-4367-8c6f-83665d2b84c3}',
  '{b68f9f1e-745d-40bd-97d2-48291da4c23d}', '{c888f524-edb9-48b0-b938-984f3f8ba2e3}',
].sort();
const named = {params: {uiMsgServerName: 'TalUI'}};
const disks = (...numbers) => Int32Array.from(numbers).buffer;

// Method, its arguments, command, and what the request carries besides.
const requests = [
  ['registerService', [], 'registerName', named],
  ['registerFeatModules', [], 'registerFeatCB',
   {params: {uiMsgServerName: 'TalUI', featMsgCallbacks: features}}],
  ['unRegisterService', [], 'unregisterName', named],
  ['pushMessage', ['{FB16}', '{"größer":1}'], 'featCMD',
   {params: {GUID: '{FB16}', msg: '{"größer":1}'}}],
  ['givePolicy', [], 'givePolicy'],
  ['refresh', [], 'refresh'],
  ['getDiskWidgetList', [], 'getDiskWidgetList'],
  ['setDiskWidgetList', ['no JSON'], 'setDiskWidgetList', {param: 'no JSON'}],
  ['loadAllWidgetInfo', ['["a"]', 3], 'loadAllWidgetInfo', {params: {widgetList: '["a"]', index: 3}}],
  ['getLocale', [], 'getLocale_Req'],
  ['setLocale', ['KOR'], 'setLocale_Req', {param: 'KOR'}],
  ['getTemperatureUnit', [], 'getTemperatureUnit_Req'],
  ['setTemperatureUnit', [true], 'setTemperatureUnit_Req', {param: 'C'}],
  ['setTemperatureUnit', [false], 'setTemperatureUnit_Req', {param: 'F'}],
  ['getDashboadHistoryStatus', [], 'getDashHistOn_Req'],
  ['setDashboadHistoryStatus', [true], 'setDashHistOn_Req', {param: 'on'}],
  ['getDefaultProgramForRIRAMgmt', [], 'getDefaultProgram_Req'],
  ['setDefaultProgramForRIRAMgmt', [false], 'setDefaultProgram_Req', {param: 'off'}],
  ['getManualRatioValue', [], 'getManualRatio_Req'],
  ['getAppScaleValue', [], 'getAppScale_Req'],
  ['setManualRatioValue', [false], 'setManualRatio_Req', {param: '0'}],
  ['setAppScaleValue', [125.9], 'setAppScale_Req', {param: '125'}],
  ['getAutoRefreshValue', [], 'getAutoRefresh_Req'],
  ['setAutoRefreshValue', [-1], 'setAutoRefresh_Req', {param: '4294967295'}],
  ['giveBanners', [], 'giveBanners'],
  ['giveFuncLinks', [], 'giveFuncLinks'],
  ['getBasicDiskInfo', [], 'getBasicDiskInfoForAllDevice'],
  ['getGamerMode', [], 'getGamerMode'],
  ['getNetworkState', [], 'giveNetworkState'],
  ['getServerAddress', [], 'giveServerAddress'],
  ['getUpdates', [], 'giveUpdates'],
  ['updateApp', [], 'doUpdate_App'],
  ['updateFirmware', [disks(0, 2, -1)], 'doUpdate_FW', {param: [0, 2, -1]}],
  ['updateFirmware', [new ArrayBuffer(3)], 'doUpdate_FW', {param: null}],
  ['updateFeature', ['PO'], 'doUpdate_Feat', {param: 'PO'}],
  ['updateVARDENFeature', [], 'doUpdate_VARDEN'],
  ['getSysNotices', [], 'getSysNotices'],
  ['getNotices', [], 'getNotices_Req'],
  ['disableNotice', ['n1'], 'disableNotice_Req', {id: 'n1'}],
  ['remindAfter24Hrs', [], 'closeSysNoti'],
  ['sendDumpFiles', [1], 'sendDataToServer', {param: '1'}],
  ['doReboot', [], 'doReboot'],
  ['doStopfilefetcher', [], 'doStopFileFetcher'],
  ['doShutDown', [], 'doShutdown'],
  ['updateRIRA', [NaN], 'doUpdate_RIRA', {param: '0'}],
  ['queryState', [], 'queryState'],
  ['startWMI', [], 'startWMI'],
  ['incrementFeatureUsage', [5], 'incrementFeatureUsage', {featID: 5}],
  ['incrementBannerClick', [], 'incBanner'],
  ['setUIBlocking', [], 'setUIBlocking'],
  ['clearUIBlocking', [], 'clearUIBlocking'],
  ['getUIBlocking', [], 'getUIBlocking'],
  ['removeHistory', [], 'removeHistory'],
  ['getAppTheme', [], 'getAppTheme_Req'],
  ['setAppTheme', [''], 'setAppTheme_Req', {param: ''}],
  ['setVisitiedNoticesVer', [2 ** 40], 'setVisitiedNoticesVer_Req', {param: 2 ** 40}],
  ['giveAutoBackupDueStatus', [], 'giveAutoBackupDueStatus'],
  ['sendBackupRemindOrCancelState', ['S1', false], 'setBackupRemindOrCancelState',
   {serialNo: 'S1', isReminder: false}],
  ['sendAutoBackupReminderOnNoticeClose', [['S1', 7, null, 'S2']],
   'setAutoBackupReminderOnNoticeClose', {serialNoArr: ['S1', 'S2']}],
  ['sendAutoBackupReminderOnNoticeClose', [[]], 'setAutoBackupReminderOnNoticeClose',
   {serialNoArr: []}],
];

const failed = 'ERROR_CONNECT_SERVICE_FAILED';
const bridge = new UIBRIDGE();
const sent = [];
const record = text => sent.push(JSON.parse(text));

test.before(() => {
  serve('TalSVC', record);
  bridge.startUIMGRMessageServer('TalUI', () => {});
});
test.after(() => bridge.stopUIMGRMessageServer(() => {}));

test('each method sends its request, in the order of the calls', async () => {
  assert.equal(new Set(requests.map(([method]) => method)).size, 57);
  const heard = await Promise.all(requests.map(([method, given]) => ask(bridge, method, ...given)));
  await until(() => sent.length >= requests.length);
  const expected = requests.map(
      ([, , cmd, members]) => ({from: 'TalUI', to: 'SVC', cmd, ...members}));
  assert.deepEqual(sent, expected);
  heard.forEach((outcome, i) => {
    if (requests[i][0] === 'incrementFeatureUsage') outcome = JSON.parse(outcome);
    assert.deepEqual(outcome, expected[i].cmd === 'incrementFeatureUsage' ? {featID: 5, msg: 'Ok'} : 'Ok');
  });
});

test('an argument of a wrong type throws, and nothing is sent', async () => {
  sent.length = 0;
  const wrong = [
    ['setDiskWidgetList', undefined], ['setAppTheme', 7], ['setTemperatureUnit', 1],
    ['setAutoRefreshValue', '10'], ['setVisitiedNoticesVer', '1'], ['updateRIRA'],
    ['updateFirmware', new Int32Array(2)], ['pushMessage', '{FB16}', {}],
    ['sendBackupRemindOrCancelState', 'S1', 0], ['sendAutoBackupReminderOnNoticeClose', 'S1'],
  ];
  for (const [method, ...given] of wrong) {
    assert.throws(() => bridge[method](...given, () => assert.fail(method)), Error, method);
  }
  assert.throws(() => bridge.givePolicy(), 'without a callback it is sent all the same');
  await ask(bridge, 'refresh');
  await until(() => sent.length === 2);
  assert.deepEqual(sent.map(request => request.cmd), ['givePolicy', 'refresh']);
});

test('the callback hears what has become of the request', async () => {
  const outcomes = [
    ['code=-2', 'SUCCESS'],  // the service is busy with it
    ['empty=1', 'SUCCESS'],
    ['none=1', failed],
    ['code=-1', failed],
    ['code=-5', failed],
  ];
  for (const [fault, outcome] of outcomes) {
    macctl('fault', 'port.send', 'TalSVC', fault);
    assert.equal(await ask(bridge, 'refresh'), outcome, fault);
  }
  close('TalSVC');
  assert.equal(await ask(bridge, 'incrementFeatureUsage', 5), failed);
  assert.equal(await ask(bridge, 'unRegisterService'), failed, 'it is still registered');
  assert.equal(await ask(bridge, 'registerService'), failed);
  assert.equal(await ask(bridge, 'unRegisterService'), 'SUCCESS', 'there is nothing to undo');
  serve('TalSVC', record);
});

test('while the service is watched, what did not reach it is sent again', async () => {
  const service = macctl('process', 'first', '/Applications/OrvendaTalveronSVC');
  await ask(bridge, 'registerService');
  assert.equal(await ask(bridge, 'startSVCMonitor'), 'PROCESS_RUNNING');

  // What it has seen is not.
  sent.length = 0;
  for (const fault of ['code=-2', 'none=1']) macctl('fault', 'port.send', 'TalSVC', fault);
  assert.equal(await ask(bridge, 'giveBanners'), 'SUCCESS');
  assert.equal(await ask(bridge, 'giveFuncLinks'), failed);

  close('TalSVC');
  const heard = [];
  bridge.getUpdates(outcome => heard.push(outcome));
  bridge.getNotices(outcome => heard.push(outcome));
  await new Promise(later => setTimeout(later, 200));
  assert.deepEqual(heard, []);
  serve('TalSVC', record);
  await until(() => heard.length === 2);
  assert.deepEqual(heard, ['Ok', 'Ok']);
  assert.deepEqual(sent.map(request => request.cmd), ['giveUpdates', 'getNotices_Req']);

  // Until it is known to be dead.
  close('TalSVC');
  bridge.getUpdates(outcome => heard.push(outcome));
  process.kill(service, 'SIGKILL');
  await until(() => heard.length === 3);
  assert.equal(heard[2], failed);
});
