/*
 * Checks where the cover of a project comes from: the picture that the preview shows, or a frame
 * rendered at the playhead. Each layer and the faked screen have a colour of their own, so one
 * pixel of the cover tells which source was used.
 */
import { afterEach, expect, it } from 'vitest'
import { CurrentProjectStore } from '@/document/core/project-store'
import { createTrack } from '@/document/core/tracks'
import type { Project, ProjectDocument, Track } from '@/document/records'
import { PreviewCaptureStore } from '../preview/preview-capture-store'
import { makeComposition, makeSolid } from './frame-fixture'
import { drawCover } from './stills'

/**
 * The same proportions as the faked screen of 320 by 180.
 */
const SIZE = [32, 18] as const

// The store is shared, so a screen left in it would reach later tests.
afterEach(() => PreviewCaptureStore.setState({ captureCanvasSource: null }))

/** Green, then blue, beneath red notes that only the editor shows. */
function openFilm(upperTrack: Partial<Track>): ProjectDocument {
  // The playhead stands at frame 40, inside the second clip, so a rendered cover is blue; green
  // would mean a wrong frame and red that the notes got in.
  const items = [
    makeSolid('first', '#00ff00', { durationInFrames: 30 }),
    makeSolid('second', '#0000ff', { from: 30, durationInFrames: 30 }),
    makeSolid('notes', '#ff0000', { trackId: 'V2', durationInFrames: 60 }),
  ]
  // Tracks and compositions have their own place in the document, so they are taken out of the
  // metadata.
  const { tracks: _tracks, compositionById: _compositions, ...metadata } = makeComposition(items)
  CurrentProjectStore.setState({ currentProject: { id: 'film', metadata } as unknown as Project })
  const tracks = [
    { ...createTrack({ tracks: [], kind: 'video', order: 0 }), id: 'V2', ...upperTrack },
    { ...createTrack({ tracks: [], kind: 'video', order: 1 }), id: 'V1' },
  ]
  return {
    rootTimeline: { compositionId: null, items, tracks, transitions: [], keyframes: [] },
    compositions: [],
    shaders: [],
    topLevelSequenceIds: [],
    markers: [],
    inPoint: null,
    outPoint: null,
    currentFrame: 40,
    zoomLevel: 1,
    scrollPosition: 0,
    masterBusDb: 0,
    isRootTimelineLive: true,
  }
}

/** What the preview has on the screen: all white. */
function showWhite(): void {
  const canvas = new OffscreenCanvas(320, 180)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'white'
  context.fillRect(0, 0, 320, 180)
  PreviewCaptureStore.setState({ captureCanvasSource: async () => canvas })
}

/**
 * Reads the middle pixel and rounds each channel to 0 or 1, so that losses from image compression
 * don't matter: blue is 001, white is 111.
 */
async function colorOf(cover: Blob | undefined): Promise<string> {
  const context = new OffscreenCanvas(...SIZE).getContext('2d')!
  context.drawImage(await createImageBitmap(cover!), 0, 0)
  return [...context.getImageData(16, 9, 1, 1).data.slice(0, 3)].map((part) => (part > 128 ? 1 : 0)).join('')
}

it('is the picture on the screen, else the frame at the playhead, and never shows guides', async () => {
  const film = openFilm({ visible: false })
  expect(await colorOf(await drawCover(film, ...SIZE))).toBe('001')
  showWhite()
  expect(await colorOf(await drawCover(film, ...SIZE))).toBe('111')
  expect(await colorOf(await drawCover({ ...film, isRootTimelineLive: false }, ...SIZE))).toBe('001')
  // The white screen is still set here, so blue proves that it was passed over for a film with a
  // guide track, and that the guide was left out of the rendered frame.
  expect(await colorOf(await drawCover(openFilm({ guide: true }), ...SIZE))).toBe('001')
})
