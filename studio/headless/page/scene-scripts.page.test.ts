/*
 * Drives the page's methods from script source to drawn pixels. The setup installs them on
 * `window` and probes one generated picture, which all tests share as their media. Each test
 * starts from a fresh project file and hands the project of one answer to the next call, so edits
 * travel in the answers. Success is checked both by the reported layer ids and by the colour in
 * the middle of a frame.
 */
import { beforeAll, expect, it } from 'vitest'
import type { Project } from '@/document/records'
import { makeTestPicture } from '@/media/media-fixture'
import type { MediaEntry, ProbedFile } from '../records'
import { installHarness } from './install'

const SIZE = { width: 320, height: 180 }

/**
 * `photo` is the `mediaId` that the setup gives the picture. The red default shows only if no
 * value for `color` arrives, so another colour proves that the values were used. The fade must be
 * over by the frame that is read, or the colours would be mixed.
 */
const SOURCE = `
  const color = param('color', '#ff0000')
  plate('photo')
  rect({ id: 'band', width: canvas.width, height: 60, fill: color })
  anim.fadeIn('band', { at: 0, duration: 1 })`

let media: MediaEntry[]

beforeAll(async () => {
  installHarness()
  const url = URL.createObjectURL(await makeTestPicture(320, 180))
  const { metadata } = (await window.quobrix.probeMedia({ url, fileName: 'photo.png' })) as ProbedFile
  media = [{ mediaId: 'photo', url, metadata }]
})

const newProject = () => window.quobrix.createProject({ name: 'Scenes', ...SIZE, backgroundColor: '#000000' })

async function middleOf(project: Project): Promise<number[]> {
  // The centre of the 320 × 180 canvas, where the band lies over the picture. Alpha is cut off
  // below, leaving red, green and blue.
  const probes = [{ name: 'middle', x: 160, y: 90 }]
  const { pixels } = await window.quobrix.grabFrame({ project, media, frame: 60, probes })
  return pixels.middle!.slice(0, 3)
}

function accepted<Answer extends object>(answer: Answer) {
  // The matcher fails the test on a refusal but doesn't narrow the type, which is why the cast
  // follows.
  expect(answer).toMatchObject({ ok: true })
  return answer as Exclude<Answer, { ok: false }>
}

it('builds a scene on a project file and builds it again with other settings', async () => {
  const recipe = { name: 'Band', values: { color: '#00ff00' } }
  const made = accepted(
    await window.quobrix.runScript({ project: newProject(), media, source: SOURCE, recipe }),
  )
  // The picture has no id in the script and is answered as `image1`, while the band keeps its own.
  expect(made.itemIds).toEqual({ image1: 'image1', band: 'band' })
  expect(await middleOf(made.project)).toEqual([0, 255, 0])
  const band = made.project.timeline!.items.find(({ id }) => id === 'band')
  expect(band!.ownership).toEqual({ madeByAgent: { callId: `quobrix:${made.recipeId}` } })

  // No source is passed, so the rebuild runs the script kept with the recipe. Only the colour
  // differs, and both layers are updated in place instead of being made again.
  const request = { project: made.project, media, recipeId: made.recipeId!, values: { color: '#0000ff' } }
  const rebuilt = accepted(await window.quobrix.regenerateRecipe(request))
  expect(rebuilt).toMatchObject({ created: [], updated: ['image1', 'band'], removed: [], skipped: [] })
  expect(await middleOf(rebuilt.project)).toEqual([0, 0, 255])
  // The band exists in the project but is no recipe, so an id that is merely known isn't enough.
  expect(await window.quobrix.regenerateRecipe({ ...request, recipeId: 'band' })).toMatchObject({
    ok: false,
    message: 'band is not a recipe layer.',
  })
})

it('answers what is wrong with a script', async () => {
  // `lost` isn't among the media. The issue points at node 0, the picture, so the caller can tell
  // which call in the script to mend.
  const source = "image('lost'); text('a', { id: 'a' })"
  expect(await window.quobrix.runScript({ project: newProject(), media, source })).toMatchObject({
    ok: false,
    code: 'script_failed',
    issues: [{ pointer: '/nodes/0/asset' }],
  })
})

it('edits shaders and paints shapes as the tools do', async () => {
  const source = "rect({ id: 'band', width: 320, height: 60 })"
  const { project } = accepted(await window.quobrix.runScript({ project: newProject(), media, source }))
  const shader = { type: 'create', name: 'Red', description: 'All red', kind: 'effect', clientId: 'red' }
  // The shader's final id isn't known while the request is written, so the second operation names
  // it by the `clientId` of the first.
  const operations = [
    { ...shader, source: 'fn shade() -> vec4f { return vec4f(1.0, 0.0, 0.0, 1.0); }' },
    { type: 'apply', shaderId: 'client:red', itemIds: ['band'] },
  ]
  const shaded = accepted(await window.quobrix.editShader({ project, media, operations }))
  expect(shaded.project.timeline!.shaders).toMatchObject([{ name: 'Red' }])
  expect(await middleOf(shaded.project)).toEqual([255, 0, 0])

  // This is the project from before the shader edit. Its band already has its own fill, so taking
  // a paint away succeeds but reports no change.
  const paint = { project, itemIds: ['band'], graphicItemId: null }
  expect(accepted(await window.quobrix.setHtmlPaint(paint)).receipt).toEqual({
    summary: 'Paint 1 layer with their own fill again',
    changed: false,
  })
  // The band is a shape: it can't serve as a paint for itself, nor can it take the inputs of a
  // graphic clip.
  expect(await window.quobrix.setHtmlPaint({ ...paint, graphicItemId: 'band' })).toMatchObject({ ok: false })
  const inputs = await window.quobrix.setGraphicInputs({ project, itemId: 'band', matte: 'band' })
  expect(inputs).toMatchObject({ ok: false, message: expect.stringContaining('not a graphic clip') })
})
