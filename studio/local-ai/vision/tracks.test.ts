import { beforeEach, describe, expect, it } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Project, TimelineItem } from '@/document/records'
import { regionToTrackTarget } from './tracks'
import { groupFaceRuns, handBoxFromJoints } from './tracks-people'
import { shownRangeOf } from './tracks-range'

const transform = { x: 0, y: 0, width: 960, height: 540, rotation: 0, opacity: 1 }
const clip = makeClip('clip', 'V1', 100, 400, {
  sourceWidth: 1920,
  sourceHeight: 1080,
  sourceStart: 60,
  sourceEnd: 360,
  transform,
})

beforeEach(() => {
  const metadata = { width: 1920, height: 1080, fps: 30 }
  CurrentProjectStore.setState({ currentProject: { id: 'film', name: 'Film', metadata } as Project })
  fillTimeline({ items: [clip] })
})

describe('regions drawn on the canvas', () => {
  it('go to pixels of the source', () => {
    expect(regionToTrackTarget(clip, 'point', { x: -480, y: 270 }, 100)).toEqual({
      kind: 'point',
      x: 0,
      y: 1080,
    })
    const box = { x: -240, y: -135, width: 240, height: 135 }
    expect(regionToTrackTarget(clip, 'face', box, 100)).toEqual({
      kind: 'face',
      x: 720,
      y: 405,
      width: 480,
      height: 270,
    })
  })

  it('turn with the clip', () => {
    const turned = { ...clip, transform: { ...transform, rotation: 90 } }
    const target = regionToTrackTarget(turned, 'object', { x: 0, y: 0, width: 100, height: 40 }, 100)
    expect(target).toMatchObject({ width: expect.closeTo(80), height: expect.closeTo(200) })
    const plane = regionToTrackTarget(turned, 'plane', { x: 0, y: 0, width: 100, height: 40 }, 100)
    expect(plane.kind === 'plane' && plane.corners[1]).toEqual([expect.closeTo(960), expect.closeTo(340)])
  })
})

it('finds the source frames of a part of a clip', () => {
  const reversed = { ...clip, isReversed: true } as TimelineItem
  expect(shownRangeOf(clip, 30)).toMatchObject({ fromFrame: 60, toFrame: 360 })
  expect(shownRangeOf(clip, 30, 110, 120)).toMatchObject({ fromFrame: 70, toFrame: 80 })
  expect(shownRangeOf(reversed, 30, 100, 110)).toMatchObject({
    fromFrame: 350,
    toFrame: 360,
  })
})

describe('faces and hands', () => {
  it('keeps two faces apart that pass each other at a distance', () => {
    const reads = Array.from({ length: 20 }, (_, index) => ({
      frame: index * 2,
      boxes: [
        { x: 100 + 20 * index, y: 100, width: 80, height: 100 },
        ...(index === 7 ? [] : [{ x: 500 - 20 * index, y: 300, width: 40, height: 50 }]),
      ],
    }))
    const runs = groupFaceRuns(reads, 30)
    expect(runs.map((run) => [run.length, run[0]!.y])).toEqual([
      [20, 100],
      [19, 300],
    ])
  })

  it('boxes a hand by the joints that are sure, and tells how it leans', () => {
    const size = { width: 1000, height: 500 }
    const joints = { wrist: [0.5, 0.8, 0.9], middleMCP: [0.5, 0.4, 0.9], thumbTip: [0.4, 0.5, 0.8] } as const
    const box = handBoxFromJoints({ joints: { ...joints } as never }, size)
    expect(box).toMatchObject({ x: 450, y: 300, width: 125, rotation: 0 })
    const unsure = { ...joints, thumbTip: [0.4, 0.5, 0.1] }
    expect(handBoxFromJoints({ joints: unsure as never }, size)).toBeUndefined()
  })
})
