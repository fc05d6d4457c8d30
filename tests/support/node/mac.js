// A Mac of the test's own, on which this process is the desktop application. A child process that
// a test starts finds itself on the same one.
'use strict';
const fs = require('node:fs');
const os = require('node:os');
const path = require('node:path');
const {after} = require('node:test');

const build = process.env.TALVERON_BUILD;
const application =
    path.join(build, 'Library/Application Support/Orvenda/Orvenda Talveron/OrvendaTalveron.app');
const libraries = path.join(application, 'Contents/Service');

// The bridge's log lies beside the application.
const isChild = 'TALVERON_TEST' in process.env;
const folder = process.env.TALVERON_TEST ??= fs.mkdtempSync(path.join(os.tmpdir(), 'talveron-'));
process.env.MAC_EXECUTABLE =
    path.join(folder, 'OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron');

const bridgeFile = path.join(application, 'Contents/Resources/uibridge.node');
const {UIBRIDGE} = require(bridgeFile);
const testmac = require(path.join(libraries, 'Tests/node/testmac.node'));
if (!isChild) {
  testmac.newMachine();
  // A failed test may leave a bridge running, and with it the process.
  after(() => setTimeout(process.exit, 1000).unref());
}
process.on('exit', () => {
  testmac.end();
  if (!isChild) fs.rmSync(folder, {recursive: true});
});

module.exports = {
  UIBRIDGE,
  application,
  bridgeFile,
  folder,

  home: () => path.join(process.env.MAC_MACHINE, 'root/Users/first'),

  // macctl(word, ...): acts on the Mac.
  macctl: (...words) => JSON.parse(testmac.control(...words.map(String))),

  findProcess: testmac.findProcess,  // by the name of its program; 0: none

  // A port of this process that gives each sender this receipt (null: none).
  serve: (name, heard, receipt = 'Ok') => testmac.serve(name, receipt, heard),
  close: testmac.close,
  send: testmac.send,

  // What the callback of a bridge's method is called with.
  ask: (bridge, method, ...given) =>
      new Promise(heard => bridge[method](...given, (...said) => heard(said[0]))),

  async until(holds, what = holds.toString()) {
    for (let i = 0; !await holds(); ++i) {
      if (i === 2000) throw new Error('never: ' + what);
      await new Promise(later => setTimeout(later, 5));
    }
  },
};
