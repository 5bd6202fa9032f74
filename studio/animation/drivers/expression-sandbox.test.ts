import { expect, test } from 'vitest'
import { makeContext, makeKeyframes, makeLayer } from '../values/layer-fixture'
import { evaluateExpression, evaluatePropertyExpression, loadExpressionEngine } from './expressions'

test('x', async () => {
  const t = performance.now()
  await loadExpressionEngine()
  console.log('start', performance.now() - t)
  const items = [makeLayer('Ball 1', { x: 10, y: 20 }), makeLayer('Ball 2', { x: 1, y: 2 })]
  const keys = [
    makeKeyframes('Ball 2', {
      rotation: [
        [0, 0],
        [30, 90],
      ],
    }),
  ]
  for (const [p, s] of [
    ['rotation', 'value*2'],
    ['rotation', 'loopOut()'],
    ['rotation', 'loopOut("pingpong")'],
    ['position', 'thisComp.layer("Ball " + (index - 1)).position + [1, 1]'],
    ['position', 'wiggle(2,30)'],
    ['position', 'x=wiggle(2,30); x'],
    ['rotation', 'key(1).value'],
    ['rotation', 'while(1);'],
    ['rotation', 'thisLayer.name.length'],
    ['rotation', 'thisLayer.rotation.valueAtTime(0.5)'],
    ['rotation', 'globalThis'],
  ]) {
    console.log(
      p,
      s,
      JSON.stringify(evaluatePropertyExpression('Ball 2', p!, s!, makeContext(items, keys, 45))),
    )
  }
  expect(1).toBe(1)
  evaluateExpression
})
