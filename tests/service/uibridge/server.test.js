// The bridge's own port, its starts and stops, and the end of the process.
'use strict';
const assert = require('node:assert/strict');
const {spawn} = require('node:child_process');
const fs = require('node:fs');
const {test} = require('node:test');
const {Worker} = require('node:worker_threads');
const {UIBRIDGE, ask, bridgeFile, close, macctl, send, serve, until} = require('../../support/node/mac.js');

const failed = 'ERROR_CONNECT_SERVICE_FAILED';
const pause = milliseconds => new Promise(later => setTimeout(later, milliseconds));
const threads = () => fs.readdirSync('/proc/self/task').length;

test('what comes to its port reaches the application', async () => {
  const heard = [];
  const bridge = new UIBRIDGE();
  bridge.startUIMGRMessageServer('TalUI-2', (...given) => heard.push(given));
  for (const text of ['{"cmd":"exit"}', '', 'größer']) send('TalUI-2', text);
  await until(() => heard.length === 2);
  assert.deepEqual(heard, [['{"cmd":"exit"}'], ['größer']]);
  assert.equal(await ask(bridge, 'stopUIMGRMessageServer'), undefined);
  assert.notEqual(send('TalUI-2', 'late'), 0);
});

test('a taken name is tried again by the next start', async () => {
  const bridge = new UIBRIDGE();
  const heard = [];
  serve('TalUI');
  bridge.startUIMGRMessageServer('TalUI', () => assert.fail('it has no port'));
  assert.equal(await ask(bridge, 'refresh'), failed, 'requests are sent all the same');
  close('TalUI');
  assert.ok(bridge.startUIMGRMessageServer('TalUI', text => heard.push(text)));
  assert.ok(bridge.startUIMGRMessageServer('other', () => assert.fail('it is started already')));
  send('TalUI', 'hello');
  await until(() => heard.length === 1);
  await ask(bridge, 'stopUIMGRMessageServer');
});

test('a second application leaves the first one its name', async () => {
  const sent = [];
  serve('TalSVC', text => sent.push(JSON.parse(text).cmd));
  serve('TalUI');
  const bridge = new UIBRIDGE();
  bridge.startUIMGRMessageServer('TalUI', () => assert.fail('it has no port'));
  assert.equal(await ask(bridge, 'unRegisterService'), 'SUCCESS');
  await ask(bridge, 'refresh');
  await until(() => sent.length > 0);
  assert.deepEqual(sent, ['refresh']);
  await ask(bridge, 'stopUIMGRMessageServer');
  close('TalUI');
  close('TalSVC');
});

test('starts and stops at any distance lose no callback', async () => {
  serve('TalSVC');
  const calls = [];
  const request = bridge => {
    const call = {times: 0};
    calls.push(call);
    bridge.queryState(outcome => {
      ++call.times;
      call.outcome = outcome;
    });
  };
  let before = 0;
  for (let i = 0; i < 200; ++i) {
    const bridge = new UIBRIDGE();
    request(bridge);  // waits for the start
    for (let start = 0; start < 2; ++start) bridge.startUIMGRMessageServer('TalUI', () => {});
    for (let more = 0; more < i % 4; ++more) request(bridge);
    global.gc();
    if (i % 3) await pause(Math.random() * 3);
    const stopped = ask(bridge, 'stopUIMGRMessageServer');
    if (i % 2) await stopped;
    if (i === 20) before = threads();
  }
  await until(() => calls.every(call => call.times > 0));
  await until(() => threads() <= before, 'every thread ends');
  assert.ok(calls.every(({times, outcome}) => times === 1 && ['Ok', failed].includes(outcome)));
  assert.ok(calls.some(call => call.outcome === 'Ok'));
  close('TalSVC');
});

test('a bridge that is given up fails what waits in it', async () => {
  let outcome;
  (() => new UIBRIDGE().refresh(text => outcome = text))();
  await until(() => global.gc() || outcome);
  assert.equal(outcome, failed);
});

// Each child does this, and exits in its own way.
const child = `
  const {UIBRIDGE} = require(process.argv[1]);
  const bridge = new UIBRIDGE();
  const name = 'TalUI-' + process.pid;
  const start = () => bridge.startUIMGRMessageServer(name, () => {});
`;
const run = work => new Promise(ended => {
  const words = ['-e', child + work, require.resolve('../../support/node/mac.js')];
  spawn(process.execPath, words, {stdio: ['ignore', 'ignore', 'inherit']})
      .on('exit', (status, signal) => ended(signal ?? status));
});

test('a process may exit at any moment', async () => {
  macctl('process', 'first', '/Applications/OrvendaTalveronSVC');
  serve('TalSVC');
  const exits = [];
  for (let i = 0; i < 12; ++i) {
    exits.push(run(`
      start();
      for (let i = 0; i < 20; ++i) bridge.registerService(() => {});
      bridge.startSVCMonitor(() => {});
      bridge.checkIsServiceRunning(() => {});
      if (${i % 3} === 1) bridge.stopUIMGRMessageServer(() => {});
      if (${i % 3} === 2) bridge.startSVCService(() => {});
      const exit = () => process.exit(7);
      ${i} < 3 ? exit() : setTimeout(exit, Math.random() * 20);`));
    if (i % 6 === 5) assert.deepEqual(new Set(await Promise.all(exits)), new Set([7]));
  }
  close('TalSVC');
});

test('a JavaScript thread may be terminated at any moment', async () => {
  serve('TalSVC');
  for (let i = 0; i < 8; ++i) {
    const worker = new Worker(`
      const {UIBRIDGE} = require(${JSON.stringify(bridgeFile)});
      const bridge = new UIBRIDGE();
      bridge.startUIMGRMessageServer('TalUI', () => {});
      const again = () => bridge.refresh(again);
      for (let i = 0; i < 20; ++i) again();
      require('node:worker_threads').parentPort.postMessage('works');`, {eval: true});
    await new Promise(works => worker.on('message', works));
    await pause(Math.random() * 10);
    await worker.terminate();
    assert.notEqual(send('TalUI', 'late'), 0, 'its port has gone');
  }
  close('TalSVC');
});

test('a process ends by itself when nothing is left to do', async () => {
  const ways = [
    'bridge.refresh(() => {});',  // never started
    'start(); bridge.refresh(() => bridge.stopUIMGRMessageServer(() => {}));',
    'start(); bridge.stopUIMGRMessageServer(() => {}); bridge.refresh(() => {});',
  ];
  assert.deepEqual(await Promise.all(ways.map(way => run(way))), [0, 0, 0]);
});

test('what a callback throws is uncaught', async () => {
  assert.equal(await run(`
    process.on('uncaughtException', thrown => process.exit(thrown.message === 'mine' ? 3 : 4));
    start();
    bridge.refresh(() => { throw new Error('mine'); });`), 3);
});
