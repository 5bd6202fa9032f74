/*
 * Runs the layout inspection on a small real timeline: pale words on white and a turned black bar
 * near the lower left corner. Both tests read the project and the timeline that beforeAll puts
 * into the stores, and neither changes them.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { beforeAll, expect, it } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { Project } from '@/document/records'
import { makeLayer } from '../review-fixture'
import { inspectLayout, receiptLayoutNotes } from './layout-inspection'

/**
 * Small enough to work out by hand: the centre lies at 160, 90, and positions count from there.
 */
const CANVAS = { width: 320, height: 180, fps: 30, colorBlending: 'srgb', textParentScale: 'scale' }
const SPAN = { durationInFrames: 150 }

beforeAll(() => {
  const metadata = { ...CANVAS, backgroundColor: '#ffffff' }
  CurrentProjectStore.setState({ currentProject: { id: 'film', name: 'Film', metadata } as Project })
  const box = { x: 0, y: 0, width: 200, height: 40, rotation: 0, opacity: 1 }
  const wide = { ...box, width: 280, height: 90 }
  const text = { ...SPAN, text: 'One two three', fontSize: 24, color: '#f0f0f0', transform: wide }
  fillTimeline({
    items: [
      makeLayer('words', 'text', text),
      makeLayer('turned', 'shape', {
        ...SPAN,
        trackId: 'V2',
        shapeType: 'rectangle',
        fillColor: '#000000',
        transform: { ...box, x: -140, y: 60, width: 80, height: 20, rotation: 90 },
      }),
    ],
  })
})

/**
 * A guard that never aborts and never objects, so only the inspection itself can make a test fail.
 */
const context = { signal: new AbortController().signal, assertCurrent() {} }

function callWith(args: object): ToolCall<'inspect_layout'> {
  return { args, scope: { projectId: 'film' } } as ToolCall<'inspect_layout'>
}

it('tells where layers lie, and refuses what is no clip', async () => {
  const { data } = await inspectLayout(callWith({ frame: 5, itemIds: ['turned'] }), context)
  const [layer] = (data as { layers: { bounds: object }[] }).layers
  expect(layer).toMatchObject({ id: 'turned', extendsOutsideCanvas: true, outsideCanvas: false })
  // The centre of the bar is 160 - 140 = 20 across and 90 + 60 = 150 down. Turned by 90 degrees,
  // 80 by 20 becomes 20 by 80, so it spans 10 to 30 and 110 to 190, past the lower edge at 180.
  expect(layer!.bounds).toMatchObject({ x: expect.closeTo(10, 3), y: expect.closeTo(110, 3), height: 80 })
  const wrong = inspectLayout(callWith({ frame: 5, itemIds: ['words:cue:1'] }), context)
  await expect(wrong).rejects.toThrow('Layout targets must be exact active-timeline clip IDs')
})

it('measures the contrast of words against what is drawn behind them', async () => {
  const args = { frame: 5, itemIds: ['words'], report: true, contrast: true }
  const { data } = await inspectLayout(callWith(args), context)
  // The array must match in length too, so any second issue fails the test.
  expect(data).toMatchObject({ issues: [{ code: 'low_contrast', itemId: 'words', category: 'colour' }] })
  const notes = await receiptLayoutNotes(callWith({}), { itemIds: ['words'] }, context)
  expect(notes).toEqual([
    expect.stringMatching(/^at frame \d+: words "words" low_contrast: contrast is 1\.1:1/),
  ])
})
