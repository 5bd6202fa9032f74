/*
 * Traces a generated poster through the whole chain, from the library import to the finished
 * composition. The setup opens a workspace, a project and an empty timeline, then imports the
 * poster once; both tests share its media id. The first test supplies a reading with one line of
 * text, the second a reader that fails.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { fillTimeline } from '@/document/core/timeline-fixture'
import type { TextItem } from '@/document/records'
import { generateThumbnail, processMedia } from '@/media/workers/media-processor'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { loadFonts } from '@/text/fonts/loading'
import { traceIntoLayers } from './trace-picture'

const SIZE = { width: 640, height: 360 }

let mediaId: string

/** A photo's many colours, with a line of text over them. */
async function makePoster(): Promise<Blob> {
  // The font must be there before drawing, or the canvas falls back to another one and the
  // expected family and size no longer hold.
  await loadFonts(['Inter'], [700])
  const canvas = new OffscreenCanvas(SIZE.width, SIZE.height)
  const context = canvas.getContext('2d')!
  const ground = context.createLinearGradient(0, 0, 640, 360)
  // Dividing by 2 spreads the three colours over the stops 0, 0.5 and 1.
  for (const [at, color] of ['#204060', '#406020', '#602040'].entries()) ground.addColorStop(at / 2, color)
  context.fillStyle = ground
  context.fillRect(0, 0, SIZE.width, SIZE.height)
  context.font = '700 60px Inter'
  context.fillStyle = '#ffffff'
  context.fillText('Harbour', 200, 200)
  return canvas.convertToBlob()
}

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  Object.assign(globalThis, { quobrixDesktop: { vision: {} } })
  await openTestWorkspace()
  const { project } = await createProject({ name: 'Film', description: '', ...SIZE, fps: 30 }, 'film')
  CurrentProjectStore.setState({ currentProject: project! })
  MediaLibraryStore.getState().setCurrentProject('film')
  MediaLibraryStore.setState({ isLoading: false })
  fillTimeline({ items: [] })
  const file = new File([await makePoster()], 'poster.png', { type: 'image/png' })
  mediaId = (await MediaLibraryStore.getState().importMediaFromFile(file))[0]!.id
})
afterAll(() => void delete globalThis.quobrixDesktop)

it('sets the text of a picture anew, over the picture without it', async () => {
  // Boxes are shares of the picture: left, top, width and height. In pixels this one is 190, 145,
  // 270 and 75, around text whose baline starts at 200, 200.
  const line = { text: 'Harbour', box: [190 / 640, 145 / 360, 270 / 640, 75 / 360] }
  const result = await traceIntoLayers({ mediaId, read: async () => ({ text: [line] }) as never })
  expect(result).toMatchObject({ kind: 'picture', layers: { texts: 1, pictures: 1 }, notes: [] })
  const { items } = CompositionsStore.getState().getComposition(result.compositionId)!
  const [text, picture] = items
  expect(text).toMatchObject({ text: 'Harbour', fontFamily: 'Inter', color: '#ffffff', fontWeight: 'bold' })
  // A precision of -0.5 allows a difference below 10^0.5 / 2, about 1.58 px.
  expect((text as TextItem).fontSize).toBeCloseTo(60, -0.5)
  // The ground is a new library entry, the picture without its letters, and not the imported
  // poster.
  expect(picture!.mediaId).not.toBe(mediaId)
  const { mediaById } = MediaLibraryStore.getState()
  expect(mediaById[picture!.mediaId!]?.fileName).toBe('poster – without text.png')
})

it('traces on without a reading that failed, and asks for none that nobody wants', async () => {
  const read = () => Promise.reject(new Error('No model.'))
  // The full stop of 'No model.' is gone because the message is set inside a sentence.
  expect((await traceIntoLayers({ mediaId, read })).notes.map(({ message }) => message)).toEqual([
    'Apple Vision could not read the picture (No model); it was traced without text and cut-outs.',
  ])
  // With text and cut-outs both off the reader is never called, so its failure leaves no note.
  expect((await traceIntoLayers({ mediaId, read, text: false, cutouts: false })).notes).toEqual([])
})
