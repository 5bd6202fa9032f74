import { expect, test } from 'vitest'
import { startScriptMachine } from './expression-machine'

test('x', async () => {
  console.log(import.meta.env.SSR)
  let t = performance.now()
  const m = await startScriptMachine(`((natives) => ({ run: (source) => String((0, eval)(source)) }))`, {})
  console.log('start', performance.now() - t)
  const run = (s: string) => {
    t = performance.now()
    const r = m.call({ name: 'run', args: [s], expects: 'text', steps: 2e7 })
    console.log(s.slice(0, 60), JSON.stringify(r).slice(0, 100), (performance.now() - t).toFixed(1))
  }
  for (const s of [
    '1+1',
    '[].indexOf.call({length:2**53-1},1)',
    '1+1',
    'while(true);',
    'eval("(".repeat(3e4))',
    '2+2',
    'x=5;x',
    'typeof x',
    '(async()=>1)()',
    'async function* f(){};f()',
    'new Array(1e7).fill(0).length',
    'let q=[];for(;;)q.push(1)',
    'throw {a:1}',
    'throw null',
    'throw "abc"',
    'let s;s.x',
    '(()=>{let n=0;for(let i=0;i<1e4;i++)n+=i;return n})()',
    'Object.getOwnPropertyNames(globalThis)',
  ])
    run(s)
  t = performance.now()
  for (let i = 0; i < 100; i++) m.rewind()
  console.log('rewind', (performance.now() - t) / 100)
})
