// The bridge's own log, beside the application.
'use strict';
const assert = require('node:assert/strict');
const fs = require('node:fs');
const path = require('node:path');
const {test} = require('node:test');
const {UIBRIDGE, ask, folder} = require('../../support/node/mac.js');

const bridge = new UIBRIDGE();
const logs = path.join(folder, 'Log');
const files = () => fs.readdirSync(logs).sort();
const lines = file => fs.readFileSync(path.join(logs, file), 'utf8').split('\n').slice(0, -1);

test('lines have columns', () => {
  bridge.logTalUI(1, 'OnClick', 42, 'größer');
  bridge.logTalUI(7, 'OnClick', 43, 'rest');
  const [file] = files();
  assert.match(file, /^OTVUI_\d+\.log$/);
  const written = lines(file).map(line => line.replace(/^\d\d-\d\d-\d{4} \d\d:\d\d:\d\d /, ''));
  const columns = (level, number, text) => level.padEnd(9) + 'TALUI'.padEnd(18) +
      'OnClick'.padEnd(45) + String(number).padEnd(6) + text;
  assert.deepEqual(written, [columns('ERR', 42, 'größer'), columns('VER', 43, 'rest')]);
});

test('methods are logged by their own names', () => {
  const callback = () => {};
  bridge.pushMessage('{FB16429C-68FC-4D1C-9CF1-9A5FA7EB45EB}', '', callback);
  bridge.pushMessage('{fb16429c-68fc-4d1c-9cf1-9a5fa7eb45eb}', '', callback);
  bridge.loadAllWidgetInfo('', 0, callback);
  bridge.getDashboadHistoryStatus(callback);
  const called = lines(files()[0]).slice(2).map(line => [line.slice(47, 92).trim(), line.slice(98)]);
  assert.deepEqual(called, [
    ['PushMessage', 'PushMessage Cmd called, Feat::PO'],
    ['PushMessage', 'PushMessage Cmd called'],
    ['LoadAllWidgetInfo', 'loadAllWidgetInfo Cmd called'],
    ['GetDashboardHistoryStatus', 'GetDashboardHistoryStatus Cmd called'],
  ]);
});

test('a request that could not be sent keeps its secrets', async () => {
  bridge.startUIMGRMessageServer('TalUI', () => {});
  await ask(bridge, 'pushMessage', '{FB16429C-68FC-4D1C-9CF1-9A5FA7EB45EB}', '{"PWD":"secret"}');
  bridge.stopUIMGRMessageServer(() => {});
  const log = lines(files()[0]).join();
  assert.match(log, /failed to send CMD::featCMD::PO/);
  assert.doesNotMatch(log, /secret/);
});

test('a full file is followed by another, and the older ones go', () => {
  const [first] = files();
  fs.writeFileSync(path.join(logs, 'OTVUI_1000000001.log'), 'old');
  fs.writeFileSync(path.join(logs, 'other.log'), 'not ours');
  fs.renameSync(path.join(logs, first), path.join(logs, 'OTVUI_1000000002.log'));
  bridge.logTalUI(2, 'f', 1, 'x'.repeat(2 ** 20));
  bridge.logTalUI(2, 'f', 2, 'next');
  const [full, next, other] = files();
  assert.deepEqual([full, other], ['OTVUI_1000000002.log', 'other.log']);
  assert.equal(lines(next).length, 1);
});

test('the log comes back after its file could not be opened', () => {
  fs.rmSync(logs, {recursive: true});
  fs.writeFileSync(logs, 'in the way');
  bridge.logTalUI(2, 'f', 1, 'lost');
  fs.rmSync(logs);
  bridge.logTalUI(2, 'f', 2, 'there');
  assert.match(lines(files()[0])[0], /there$/);
});
