// What the application learns and does about the service without asking it.
'use strict';
const assert = require('node:assert/strict');
const fs = require('node:fs');
const path = require('node:path');
const {test} = require('node:test');
const {UIBRIDGE, ask, close, findProcess, home, macctl, serve, until} =
    require('../../support/node/mac.js');

const program = 'OrvendaTalveronSVC';
const bridge = new UIBRIDGE();
const start = (user, folder = '/Applications') => macctl('process', user, `${folder}/${program}`);
const end = async process_ => {
  process.kill(process_, 'SIGKILL');
  await until(() => findProcess(program) !== process_);
};
const register = () => ask(bridge, 'registerService');

test.before(() => {
  serve('TalSVC');
  bridge.startUIMGRMessageServer('TalUI', () => {});
});
test.after(() => bridge.stopUIMGRMessageServer(() => {}));

test('the service is started and ended through its launch agent', async () => {
  macctl('clock', 'speed', 20);
  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_NOT_STARTED');

  const agents = path.join(home(), 'Library/LaunchAgents');
  fs.mkdirSync(agents, {recursive: true});
  fs.writeFileSync(path.join(agents, 'com.orvenda.talveronsvc.plist'), `<plist><dict>
    <key>Label</key><string>com.orvenda.talveronsvc</string>
    <key>ProgramArguments</key><array><string>/bin/sleep</string><string>9999</string></array>
    <key>RunAtLoad</key><true/></dict></plist>`);
  macctl('fault', 'program', 'launchctl', 'load', 'seconds=never');
  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_NOT_STARTED');
  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_STARTED_RUNNING');
  const first = findProcess('sleep');
  assert.equal(await ask(bridge, 'startSVCService'), 'TALVERON_SERVICE_STARTED_RUNNING');
  assert.notEqual(findProcess('sleep'), first);
  assert.ok(bridge.forceKillService());
  assert.equal(findProcess('sleep'), 0);
  macctl('clock', 'speed', 1);
});

test('only a service of this user is running, only an installed one of another is in the way',
     async () => {
  const installed = '/Library/Application Support/Orvenda/Orvenda Talveron/OrvendaTalveron.app';
  const cases = [
    ['first', '/Applications', 'ALREADY', false],
    ['first', installed, 'ALREADY', false],
    ['second', '/Applications', 'NOT', false],
    ['second', installed + '/Contents/Service', 'NOT', true],
    ['second', '/Volumes/Library HD/Users/second' + installed, 'NOT', true],
  ];
  for (const [user, folder, state, inTheWay] of cases) {
    const service = start(user, folder);
    assert.equal(await ask(bridge, 'checkIsServiceRunning'), `CHECK_SERVICE_STATE_${state}_RUNNING`);
    assert.equal(bridge.checkIsSVCRunningInOtherUser(), inTheWay, `${user} ${folder}`);
    await end(service);
  }
});

test('the monitor tells of the death of the service that was registered with', async () => {
  const heard = [];
  const watch = () => bridge.startSVCMonitor(text => heard.push(text));
  assert.ok(watch());  // nothing was registered
  assert.equal(await ask(bridge, 'stopSVCMonitor'), undefined);
  bridge.stopUIMGRMessageServer(() => {});
  bridge.startUIMGRMessageServer('TalUI', () => {});
  assert.deepEqual(heard, []);

  let service = start('first');
  await register();
  assert.ok(watch());
  assert.equal(watch(), false);
  assert.equal(heard.shift(), 'PROCESS_RUNNING', 'before the second call returns');
  await until(() => heard.length === 1);
  await end(service);
  await until(() => heard.length === 2);
  assert.deepEqual(heard.splice(0), ['PROCESS_RUNNING', 'PROCESS_DIED']);

  // A stop silences later monitors, too, until the port is served anew.
  service = start('first');
  await register();
  watch();
  await until(() => heard.length === 1);
  await ask(bridge, 'stopSVCMonitor');
  assert.ok(watch());
  await until(() => heard.length === 2);
  await end(service);
  await ask(bridge, 'stopSVCMonitor');
  assert.deepEqual(heard, ['PROCESS_RUNNING', 'PROCESS_RUNNING']);
});

test('the login item counts as on until it is disabled', () => {
  const states = {none: true, enabled: true, false: true, disabled: false, true: false};
  for (const [state, on] of Object.entries(states)) {
    macctl('set', 'launch.disabled.com.orvenda.talveronapp', state);
    assert.equal(bridge.getTalveronTaskStatus(), on, state);
  }
});

test('ports and disks are there or not', () => {
  assert.equal(bridge.checkSVCPipeReadyToProcess(), true);
  close('TalSVC');
  assert.equal(bridge.checkSVCPipeReadyToProcess(), false);
  assert.equal(bridge.checkNamedPipeExist('TalUI'), false);

  const disk = Number(macctl('show', 'drives')[0].disk.slice('disk'.length));
  assert.equal(bridge.pingDevice(disk), true);
  assert.equal(bridge.pingDevice(disk + 90), false);
  const texts = {
    [`parent_id:1,entry_id:2,disk_num:${disk},product_name:X`]: true,
    [`entry_id:2,disk_num:${disk},product_name:X`]: true,
    [`parent_id:1,entry_id:2,disk_num:${disk + 90},product_name:X`]: false,
    'disk_num:,product_name:X': false,
    'disk_num:99999999999': false,
    'entry_id:2': false,
    '': false,
  };
  for (const [text, there] of Object.entries(texts)) {
    assert.equal(bridge.pingDeviceWithPath(text), there, text);
  }
  assert.throws(() => bridge.pingDeviceWithPath(disk), TypeError);
});
