/*
 * Times how long it takes to read the position of 41 layers at one frame when 40 of them carry an
 * expression. Layers, keys and lookup maps are built once, and the expression engine is awaited
 * before the benchmark is registered. Each round takes the next frame and a new evaluation
 * session.
 */
import { bench } from 'vitest'
import { loadExpressionEngine } from '@/animation/drivers/expressions'
import { createEvaluationSession } from '@/animation/values/evaluate-item'
import { makeContext, makeKeyframes, makeLayer } from '@/animation/values/layer-fixture'
import { propertyValueAt } from '@/animation/values/property-values'

const SOURCES = [
  'wiggle(2, 30)',
  'loopOut("pingpong") + [time * 10, 0]',
  'thisComp.layer("Layer " + (index - 1)).position.valueAtTime(time - 0.1)',
  'let swing = Math.sin(time * 4) * 50; [value[0] + swing, value[1]]',
]

const layers = Array.from({ length: 41 }, (_, index) =>
  makeLayer(`${index}`, {}, { label: `Layer ${index + 1}` }),
)
/**
 * The first layer gets no keys, so the layer after it still has a predecessor to look up. The four
 * sources take turns, ten layers each: layer 3 has index 2 here and gets the valueAtTime source.
 */
const keyframes = new Map(
  layers.slice(1).map(({ id }, index) => [
    id,
    makeKeyframes(
      id,
      {
        x: [
          [0, 0],
          [30, 100],
        ],
      },
      {
        expressions: [
          {
            type: 'expression',
            targetProperty: 'position',
            enabled: true,
            source: SOURCES[index % SOURCES.length]!,
          },
        ],
      },
    ),
  ]),
)
const layerById = new Map(layers.map((layer) => [layer.id, layer]))
await loadExpressionEngine()
let frame = 0

/** Of the 33 ms that a frame has. Aim: under 3 ms. */
bench('a frame with 40 expressions', () => {
  const context = {
    ...makeContext(layers, [], frame++ % 300),
    getItem: (id: string) => layerById.get(id),
    getKeyframes: (id: string) => keyframes.get(id),
    session: createEvaluationSession(),
  }
  for (const { id } of layers) propertyValueAt(id, 'position', context)
})
