// Prints what two bare messages cost this process, and then a request of the bridge with its answer,
// in microseconds. The service runs.
'use strict';
const {UIBRIDGE, ask, send, serve} = require('../support/node/mac.js');

// The median of some batches.
async function cost(once) {
  const costs = [];
  for (let batch = 0; batch < 9; ++batch) {
    const start = process.hrtime.bigint();
    for (let call = 0; call < 100; ++call) await once();
    costs.push(Number(process.hrtime.bigint() - start) / 1000 / 100);
  }
  return costs.sort((a, b) => a - b)[4];
}

(async () => {
  serve('bare');
  const bare = await cost(() => send('bare', 'x') + send('bare', 'x'));

  const bridge = new UIBRIDGE();
  let answered = () => {};
  const answer = () => new Promise(heard => answered = heard);
  bridge.startUIMGRMessageServer('TalUI', () => answered());
  const registered = answer();
  await ask(bridge, 'registerService');
  await registered;
  const request = await cost(() => {
    const heard = answer();
    bridge.queryState(() => {});
    return heard;
  });
  console.log(JSON.stringify({bare, request}));
  process.exit();
})();
