/*
 * Compares a project of four rectangles with a drawn picture in which three of them differ and a
 * fifth was added. The same box table builds the layers and serves as the starting point for the
 * wanted picture, so each expected number is the difference between two rows. The last part checks
 * that unusable references and layer ids come back as refusals and don't throw.
 */
import { beforeAll, expect, it } from 'vitest'
import { createTrack } from '@/document/core/tracks'
import type { Project, TimelineItem } from '@/document/records'
import type { ReferenceComparison } from '@/executor/review/reference/records'
import { installHarness } from './install'

const CANVAS = { width: 480, height: 270 }

beforeAll(installHarness)

type Box = [left: number, top: number, width: number, height: number, colour: string]

/**
 * Boxes are given by their top left corner in canvas px; each key becomes the id of both a layer
 * and its track.
 */
const DRAWN: Record<string, Box> = {
  moved: [40, 40, 80, 40, '#d03030'],
  resized: [200, 40, 60, 40, '#30a050'],
  recoloured: [340, 40, 80, 40, '#3050d0'],
  right: [40, 180, 80, 40, '#e0b020'],
}

/**
 * The first box is shifted by 12 and 6. The second goes from 60×40 to 80×60 around the same centre
 * (230, 60), so it counts as resized but not moved. The third changes only its colour, the fourth
 * nothing, and the white one has no layer at all.
 */
const WANTED: Box[] = [
  [52, 46, 80, 40, '#d03030'],
  [190, 30, 80, 60, '#30a050'],
  [340, 40, 80, 40, '#c040c0'],
  DRAWN.right!,
  [320, 176, 64, 64, '#ffffff'],
]

function makeProject(): Project {
  const tracks = Object.keys(DRAWN).map((id, order) => ({
    ...createTrack({ tracks: [], kind: 'video', order }),
    id,
  }))
  // A transform places the layer's centre relative to the canvas centre, so corners have to be
  // converted. For “moved”, x is 40 + 40 − 240 = −160 and y is 40 + 20 − 135 = −75.
  const items = Object.entries(DRAWN).map(([id, [left, top, width, height, fillColor]]) => ({
    id,
    trackId: id,
    label: id,
    from: 0,
    durationInFrames: 30,
    type: 'shape',
    shapeType: 'rectangle',
    fillColor,
    transform: {
      x: left + width / 2 - CANVAS.width / 2,
      y: top + height / 2 - CANVAS.height / 2,
      width,
      height,
      rotation: 0,
      opacity: 1,
    },
  })) as TimelineItem[]
  const created = window.quobrix.createProject({ name: 'A film', ...CANVAS, backgroundColor: '#101820' })
  return { ...created, timeline: { tracks, items } }
}

function drawReference(): string {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, CANVAS)
  const context = canvas.getContext('2d')!
  // The background is painted first and in the project's own colour; otherwise it would cover the
  // boxes or count as a difference itself.
  for (const [left, top, width, height, colour] of [[0, 0, 480, 270, '#101820'] as Box, ...WANTED]) {
    context.fillStyle = colour
    context.fillRect(left, top, width, height)
  }
  return canvas.toDataURL()
}

it('tells what to move, resize, recolour and add to come to a picture', async () => {
  const project = makeProject()
  const referenceUrl = drawReference()
  const answer = await window.quobrix.compareReference({ project, referenceUrl })
  const { layers, unexplained, report } = answer as ReferenceComparison & { report: string }
  const byId = Object.fromEntries(layers.map((layer) => [layer.id, layer]))
  // The report is passed as the failure message, so a failed run shows what the comparison saw.
  expect(byId.moved, report).toMatchObject({ status: 'differs', move: { x: 12, y: 6 } })
  expect(byId.moved).not.toHaveProperty('resize')
  expect(byId.resized).toMatchObject({ resize: { width: 20, height: 20 } })
  expect(byId.resized).not.toHaveProperty('move')
  expect(byId.recoloured).toMatchObject({ colours: { reference: ['#c040c0'], render: ['#3050d0'] } })
  expect(byId.recoloured).not.toHaveProperty('move')
  expect(byId.right).toMatchObject({ status: 'match' })
  const missing = { box: { left: 320, top: 176, width: 64, height: 64 }, colours: ['#ffffff'] }
  expect(unexplained).toContainEqual(expect.objectContaining(missing))

  const refused = { ok: false, code: 'invalid_input' }
  // “moved” is a shape and not an image layer, so it can't serve as the reference.
  expect(await window.quobrix.compareReference({ project, referenceItemId: 'moved' })).toMatchObject(refused)
  const chosen = { project, referenceUrl, itemIds: ['gone'] }
  expect(await window.quobrix.compareReference(chosen)).toMatchObject(refused)
})
