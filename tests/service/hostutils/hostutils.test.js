// What the desktop application asks of its host, beside the bridge in one process.
'use strict';
const assert = require('node:assert/strict');
const fs = require('node:fs');
const path = require('node:path');
const {test} = require('node:test');
const {Worker} = require('node:worker_threads');
const {UIBRIDGE, application, home, macctl} = require('../../support/node/mac.js');

const file = path.join(application, 'Contents/Resources/hostutils.node');
const host = require(file);

test('a scrambled text is what the service restores', () => {
  assert.equal(host.encrypt('secret'), 'ixSyWXyd');  // as in tests/foundation/tools/encoding.cpp
  assert.equal(host.encrypt(''), '');
  assert.equal(host.encrypt('é'.repeat(20)).length, 56);
});

test('host and application are told as they are', () => {
  const os = {OSName: 'macOS Sonoma 14.5', OSBuild: '23X001', OSArch: 'i386'};
  assert.deepEqual(JSON.parse(host.getOSInfo()), os);
  assert.equal(host.getAppVersion(), '');
  macctl('install', application);
  assert.match(host.getAppVersion(), /^\d+\.\d+\.\d+$/);
});

test('each mounted volume is known', () => {
  macctl('attach', 'flash');
  const volumes = macctl('show', 'mounts');
  assert.ok(volumes.length > 1);
  for (const volume of volumes) assert.equal('/dev/' + host.getBSDName(volume.on), volume.from);
  assert.equal(host.getBSDName('/missing'), '');
});

test('a folder is hidden by a dot or a flag', () => {
  const folder = name => {
    fs.mkdirSync(path.join(home(), name), {recursive: true});
    return path.join(home(), name);
  };
  const flagged = folder('flagged');
  macctl('hide', flagged);
  const cases = [
    [folder('plain'), false], [flagged, true], [flagged + '/', true], [folder('.dotted'), true],
    [folder('.dotted') + '/', false], ['/missing/.dotted', true], ['/missing', false],
  ];
  for (const [given, hidden] of cases) assert.equal(host.isSelectedFolderHidden(given), hidden, given);
});

test('what is no text throws', () => {
  for (const name of ['encrypt', 'isDirJunctionType', 'isSelectedFolderHidden', 'getBSDName']) {
    for (const given of [[], [7], [{}]]) assert.throws(() => host[name](...given), name);
  }
});

test('worker threads may ask, too', async () => {
  const bridge = new UIBRIDGE();
  const code = `
      const host = require(${JSON.stringify(file)});
      require('node:worker_threads').parentPort.postMessage([host.encrypt('secret'), host.getBSDName('/')]);`;
  const answers = Array.from({length: 4}, () => new Promise((told, failed) => {
    new Worker(code, {eval: true}).on('message', told).on('error', failed);
  }));
  const answer = [host.encrypt('secret'), host.getBSDName('/')];
  for (const one of await Promise.all(answers)) assert.deepEqual(one, answer);
  assert.equal(bridge.checkSVCPipeReadyToProcess(), false);
});
