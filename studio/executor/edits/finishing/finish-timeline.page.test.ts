/*
 * Runs whole batches through the tools and reads the stores or the receipt back, for work that
 * needs an expression run frame by frame, a puppet mesh built or a shader compiled. A timeline
 * with one small rectangle is set up anew for each test, with an expression on its rotation.
 */
import { beforeEach, expect, it } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TimelineItem } from '@/document/records'
import { openEditor, startRun } from '../../core/editor-fixture'

/**
 * Three frames keep the baked result short enough to write out by hand.
 */
const BOX = {
  id: 'box',
  type: 'shape',
  shapeType: 'rectangle',
  trackId: 'V1',
  from: 0,
  durationInFrames: 3,
  label: 'Box',
  fillColor: '#ff0000',
  transform: { x: 0, y: 0, width: 120, height: 60, rotation: 0, opacity: 1 },
} as TimelineItem

beforeEach(() => {
  openEditor()
  fillTimeline({
    items: [BOX],
    keyframes: [
      {
        itemId: 'box',
        properties: [],
        expressions: [
          { type: 'expression', targetProperty: 'rotation', source: 'frame * 10', enabled: true },
        ],
      },
    ],
  })
})

const finish = (...operations: object[]) =>
  startRun().call('finish_timeline', { summary: 'Finish', operations })

it('turns an expression into keys and bends a layer by its own shape', async () => {
  const pins = [{ id: 'left', x: 0, y: 0.5 }]
  const receipt = await finish(
    { type: 'bake_expression', itemId: 'box', property: 'rotation' },
    { type: 'set_puppet', itemId: 'box', pins, mesh: 'coarse' },
  )
  expect(receipt).toMatchObject({ status: 'success' })
  const keyframes = KeyframesStore.getState().getKeyframesForItem('box')
  // One key for each frame of the clip: frame * 10 at frames 0, 1 and 2 gives 0, 10 and 20.
  expect(keyframes?.properties[0]?.keyframes.map(({ value }) => value)).toEqual([0, 10, 20])
  // The expression stays in the list but switched off, so it no longer competes with its baked
  // keys.
  expect(keyframes?.expressions).toMatchObject([{ enabled: false }])
  const { puppet } = ItemsStore.getState().itemById.get('box')!
  expect(puppet).toMatchObject({ pins, mesh: { columns: 12, rows: 6 } })
  // 12 columns by 6 rows make 72 cells.
  expect(puppet?.mesh?.cells).toHaveLength(72)
})

it('refuses a shader that the graphics card cannot compile, at its line', async () => {
  // The unknown name stands on the second line of the source, which is why the message must begin
  // with "2:".
  const source = 'fn shade() -> vec4f {\n  return source(fx.uv) * nothing;\n}'
  const operation = { type: 'create', name: 'Bad', description: 'Bad', kind: 'effect', source }
  const receipt = await startRun().call('edit_shader', { summary: 'Shade', operations: [operation] })
  expect(receipt).toMatchObject({
    status: 'invalid',
    data: { errors: [{ pointer: '/operations/0/source', message: expect.stringMatching(/^2:/) }] },
  })
})
