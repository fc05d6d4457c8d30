// The bridge with the service itself, which launchd starts from the installed application.
'use strict';
const assert = require('node:assert/strict');
const {spawn} = require('node:child_process');
const {once} = require('node:events');
const fs = require('node:fs');
const path = require('node:path');
const {test} = require('node:test');
const {UIBRIDGE, application, ask, findProcess, home, macctl, until} = require('../../support/node/mac.js');

const bridge = new UIBRIDGE();
const heard = [];

const next = async command => {
  const at = () => heard.findIndex(message => message.cmd === command);
  await until(() => at() >= 0, command);
  return heard.splice(at(), 1)[0].param;
};

const register = async () => {
  for (const method of ['registerService', 'registerFeatModules']) {
    assert.equal(await ask(bridge, method), 'Ok');
    assert.equal((await next('result')).result, 'Ok');
  }
};

// A plug-in that pushes what it is told to, in the place of one that is always loaded.
const feature = '{91114E24-AF7D-4A28-BEAC-4476DBED2275}';
const install = () => {
  macctl('install', application, 'copy');
  const libraries = path.join(home(), 'Library/Application Support/Orvenda/Orvenda Talveron',
                              'OrvendaTalveron.app/Contents/Service');
  fs.rmSync(path.join(libraries, 'libPERFFEAT.dylib'), {force: true});
  fs.copyFileSync(path.join(libraries, 'libPBF.dylib'), path.join(libraries, 'libPERFFEAT.dylib'));
};

test.after(() => bridge.stopUIMGRMessageServer(() => {}));

test('a feature gets its command, and its result comes back', async () => {
  install();
  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_STARTED_RUNNING');
  await until(() => bridge.checkSVCPipeReadyToProcess());
  bridge.startUIMGRMessageServer('TalUI', text => heard.push(JSON.parse(text)));
  await register();
  do {
    await ask(bridge, 'queryState');
  } while ((await next('status')).status !== 'idle');

  const command = JSON.stringify({push: [feature, 'done', true]});
  assert.equal(await ask(bridge, 'pushMessage', feature, command), 'Ok');
  assert.deepEqual(await next('featCMD_Result'), {GUID: feature, msg: 'done'});
});

test('neither a page that is loaded anew nor a second application ends what runs', async () => {
  for (let load = 0; load < 3; ++load) {
    await ask(bridge, 'stopUIMGRMessageServer');
    bridge.startUIMGRMessageServer('TalUI', text => heard.push(JSON.parse(text)));
    await register();
  }
  const second = spawn(process.execPath, ['-e', `
    const {UIBRIDGE} = require(process.argv[1]);
    const bridge = new UIBRIDGE();
    bridge.startUIMGRMessageServer('TalUI', () => {});
    bridge.registerService(() => bridge.unRegisterService(() => process.exit()));`,
    require.resolve('../../support/node/mac.js')], {stdio: 'inherit'});
  assert.deepEqual(await once(second, 'exit'), [0, null]);
  assert.equal((await next('result')).result, 'Not Ok');

  const command = JSON.stringify({push: [feature, 'goes on', true]});
  await ask(bridge, 'pushMessage', feature, command);
  assert.deepEqual(await next('featCMD_Result'), {GUID: feature, msg: 'goes on'});
  const orders = macctl('records', 'feature').map(record => record.json);
  assert.deepEqual(orders.filter(order => order.includes('PB_CMD_TYPE')), [], 'it is told to stop');
});

test('all goes on after the service was killed', async () => {
  const watched = [];
  assert.ok(bridge.startSVCMonitor(text => watched.push(text)));
  await until(() => watched.length === 1);
  const service = findProcess('OrvendaTalveronSVC');
  process.kill(service, 'SIGSTOP');
  await until(() => fs.readdirSync(`/proc/${service}/task`).every(
      thread => fs.readFileSync(`/proc/${service}/task/${thread}/stat`, 'utf8').includes(') T ')));
  const waiting = Array.from({length: 10}, () => ask(bridge, 'getUIBlocking'));
  process.kill(service, 'SIGKILL');
  assert.deepEqual(new Set(await Promise.all(waiting)), new Set(['ERROR_CONNECT_SERVICE_FAILED']));
  await until(() => watched.length === 2);
  assert.deepEqual(watched, ['PROCESS_RUNNING', 'PROCESS_DIED']);

  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_STARTED_RUNNING');
  await until(() => bridge.checkSVCPipeReadyToProcess());
  await register();
  assert.equal(await ask(bridge, 'startSVCMonitor'), 'PROCESS_RUNNING');
  assert.equal(await ask(bridge, 'getUIBlocking'), 'Ok');
  await next('getUIBlocking_Resp');
});
