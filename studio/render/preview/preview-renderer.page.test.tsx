/*
 * Mounts the real preview on a small stage and checks it from outside, through the pixels of its
 * canvas, the capture store and spies. A test opens a project, mounts, then changes the stores as
 * an editor would and waits for the picture to follow. The waits poll, because drawing runs on its
 * own after a change. Solid layers serve where colour and place tell enough; some tests use a film
 * whose frames show their number, so that the frame asked for and the picture drawn can be told
 * apart.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { documentPorts } from '@/document/load/ports'
import type { TimelineItem, Transition } from '@/document/records'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { requestCachedDevice } from '@/gpu/device'
import { pixelAt } from '@/gpu/pixels-fixture'
import { frameEngineHas } from '@/media/frames/frame-engine'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { DeviceScenePass } from '@/scene3d/pass/device-pass'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import { makeCompoundClip, makeNested, makeSolid, makeTransition } from '../frame/frame-fixture'
import { RenderOrchestrator } from '../frame/orchestrator'
import { View3DStore } from '../frame/view-3d-store'
import { itemOf, openTestProject } from './open-project-fixture'
import { type CaptureOptions, PreviewCaptureStore } from './preview-capture-store'
import { PreviewOverrideStore } from './preview-override-store'
import { PreviewRenderer } from './preview-renderer'

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })

beforeAll(registerBuiltInEffects)

const SIZE = { width: 160, height: 90 }
const stage = document.createElement('div')
// The canvas takes its size from this box, not from the project.
Object.assign(stage.style, { width: '160px', height: '90px' })

let root: Root
beforeEach(() => {
  document.body.append(stage)
  root = createRoot(stage)
  // The stores outlive a test, so the playhead state of the one before is undone here.
  PlaybackStore.setState({ isPlaying: false, previewFrame: null, playbackRate: 1 })
})
afterEach(async () => {
  await act(() => root.unmount())
  stage.remove()
  vi.restoreAllMocks()
})

const mount = () => act(() => root.render(<PreviewRenderer />))
const screen = () => stage.querySelector('canvas')!

function colorAt(x: number, y: number): string {
  const { width, height } = screen()
  // Pixels are read from a copy, so the canvas under test is left as it is. Places are given in a
  // picture of 160 by 90 and scaled to the canvas: on one 320 wide, x 80 is read at 160.
  const copy = new OffscreenCanvas(width, height).getContext('2d')!
  copy.drawImage(screen(), 0, 0)
  const [red, green, blue] = copy.getImageData(
    (x * width) / SIZE.width,
    (y * height) / SIZE.height,
    1,
    1,
  ).data
  return `${red} ${green} ${blue}`
}

const shows = (color: string, x = 80, y = 45) => vi.waitFor(() => expect(colorAt(x, y)).toBe(color))
const showsFrame = (frame: number) =>
  vi.waitFor(() => expect(PreviewCaptureStore.getState().displayedFrame).toBe(frame))

it('follows edits and what is being dragged without opening another renderer', async () => {
  openTestProject(SIZE, { items: [makeSolid('layer', '#ff0000', { transform: { width: 40, height: 40 } })] })
  await mount()
  await shows('255 0 0')
  // Set after the first picture, so only a renderer closed by the edits below would count.
  const closed = vi.spyOn(RenderOrchestrator.prototype, 'dispose')
  // The square of 40 stands from 60 to 100; moved by 50 it stands from 110 to 150, leaving x 80
  // black and x 130 red.
  PreviewOverrideStore.getState().setTransformPreview({ layer: { x: 50 } })
  await shows('0 0 0')
  await shows('255 0 0', 130)
  PreviewOverrideStore.getState().clearPreview()
  ItemsStore.getState()._updateItem('layer', { fillColor: '#00ff00' })
  await shows('0 255 0')
  // Turned by 90 degrees, a flat layer is seen from its edge and leaves nothing to see.
  ItemsStore.getState()._updateItem('layer', {
    threeD: true,
    transform: { ...itemOf('layer').transform!, rotationY: 90 },
  })
  await shows('0 0 0')
  ItemsStore.getState()._updateItem('layer', { threeD: false })
  await shows('0 255 0')
  ItemsStore.getState()._moveItem('layer', 10)
  await shows('0 0 0')
  expect(closed).not.toHaveBeenCalled()
})

it('draws the outer frame again when something inside a nested composition has changed', async () => {
  const inner = makeNested('inner', [makeSolid('in', '#ff0000')], SIZE)
  const outer = makeNested('outer', [makeCompoundClip('deep', 'inner')], SIZE)
  // The clip holds outer, which holds inner. Only inner changes below, so the items of the two
  // levels above stay as they were.
  openTestProject(SIZE, { items: [makeCompoundClip('clip', 'outer')], compositions: [inner, outer] })
  await mount()
  await shows('255 0 0')
  CompositionsStore.getState().updateComposition('inner', { items: [makeSolid('in', '#0000ff')] })
  await shows('0 0 255')
})

it('draws a 3D scene roughly while the playhead is dragged, and finely once it rests', async () => {
  const card = makeSolid('card', '#ff0000', { threeD: true })
  openTestProject(SIZE, { items: [card] })
  const qualities: unknown[] = []
  // Takes the place of the scene's drawing and notes the quality it is asked for.
  vi.spyOn(DeviceScenePass.prototype, 'render').mockImplementation(async ({ quality }) => {
    qualities.push(quality)
    return { isDraft: quality === 'draft' }
  })
  CurrentProjectStore.setState(({ currentProject }) => ({
    currentProject: {
      ...currentProject!,
      metadata: { ...currentProject!.metadata, scene3d: { exposure: 1 } },
    },
  }))
  await mount()
  await vi.waitFor(() => expect(qualities.at(-1)).toBe('preview'))
  act(() => PlaybackStore.setState({ previewFrame: 7 }))
  await showsFrame(7)
  expect(qualities.at(-1)).toBe('draft')
  // The playhead comes to rest on the same frame, so only the end of the drag can ask for the
  // finer drawing.
  act(() => PlaybackStore.setState({ currentFrame: 7, previewFrame: null }))
  await vi.waitFor(() => expect(qualities.at(-1)).toBe('preview'))
})

it('hands out the picture on the screen, and larger ones drawn anew', async () => {
  openTestProject(
    { width: 640, height: 360 },
    { items: [makeSolid('layer', '#ff0000', { transform: { width: 640, height: 360 } })] },
  )
  await mount()
  await shows('255 0 0')
  expect(screen().width).toBe(160)
  const { captureFrame, captureCanvasSource } = PreviewCaptureStore.getState()
  expect(await captureCanvasSource!()).toMatchObject({ width: 160, height: 90 })
  const sizeOf = async (options: CaptureOptions) => {
    const { width, height } = await createImageBitmap((await captureFrame!(options))!)
    return [width, height]
  }
  // In turn: the size on the screen, a size raised to 2 by 2, a height worked out from the width
  // (320 × 360 / 640 = 180), and the size of the project.
  const sizes = [{}, { width: 1, height: 1 }, { width: 320 }, { fullResolution: true }].map(sizeOf)
  expect(await Promise.all(sizes)).toEqual([
    [160, 90],
    [2, 2],
    [320, 180],
    [640, 360],
  ])
  ItemsStore.getState()._updateItem('layer', { fillColor: '#0000ff' })
  // Asked for at once, without waiting for the screen to turn blue. PNG loses nothing, so the
  // exact colour can be compared.
  const fresh = await createImageBitmap((await captureFrame!({ fresh: true, format: 'image/png' }))!)
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  context.drawImage(fresh, 0, 0)
  expect([...context.getImageData(0, 0, 1, 1).data]).toEqual([0, 0, 255, 255])
  await act(() => root.unmount())
  expect(PreviewCaptureStore.getState()).toMatchObject({ captureFrame: null, displayedFrame: null })
  // The cleanup after each test unmounts the root, so it gets a new one in place of the one just
  // unmounted.
  root = createRoot(stage)
})

it('looks at flat layers from outside the camera, while its stills go on showing the film', async () => {
  const film = { width: 640, height: 360 }
  openTestProject(film, { items: [makeSolid('card', '#ff0000', { threeD: true, transform: film })] })
  await mount()
  await shows('255 0 0', 20, 12)
  View3DStore.getState().setView('main', 'front')
  // Seen from outside, the card no longer reaches the corner, though it still covers the points
  // nearer the middle.
  await shows('0 0 0', 20, 12)
  expect([colorAt(45, 28), colorAt(115, 62)]).toEqual(['255 0 0', '255 0 0'])
  // The still is taken through the film's own camera, so its corner is red while the screen's is
  // black.
  const still = await PreviewCaptureStore.getState().captureCanvasSource!()
  expect(pixelAt(still as OffscreenCanvas, 20, 12)).toEqual([255, 0, 0, 255])
  // The view is kept in a store that the next test would share.
  View3DStore.getState().resetViews()
  await shows('255 0 0', 20, 12)
})

it('shows a frame as soon as its own files have answered', async () => {
  // Holds the functions that answer each request, so the test decides when a file is there.
  const answers = new Map<string, (url: string | null) => void>()
  vi.spyOn(documentPorts, 'resolveMediaUrl').mockImplementation(
    (mediaId) => new Promise((resolve) => answers.set(mediaId, resolve)),
  )
  const near = makeSolid('near', '#ff0000', { mediaId: 'near' })
  const far = makeSolid('far', '#0000ff', { mediaId: 'far', from: 100 })
  openTestProject(SIZE, { items: [near, far] })
  await mount()
  await vi.waitFor(() => expect([...answers.keys()]).toEqual(['near', 'far']))
  expect(colorAt(80, 45)).toBe('0 0 0')
  // Null is an answer too. The far file is still open, and must not hold up a frame that does not
  // need it.
  answers.get('near')!(null)
  await shows('255 0 0')
  PlaybackStore.getState().setCurrentFrame(110)
  answers.get('far')!(null)
  await shows('0 0 255')
})

it('draws the newest of the frames that a scrub has passed', async () => {
  openTestProject(SIZE, { items: [makeSolid('layer', '#ff0000', { durationInFrames: 500 })] })
  await mount()
  await showsFrame(0)
  const drawn = vi.spyOn(RenderOrchestrator.prototype, 'renderFrame')
  // The loop never gives way, so 400 positions are set before any awaited work can go on.
  for (let frame = 1; frame <= 400; frame++) PlaybackStore.getState().setPreviewFrame(frame)
  await showsFrame(400)
  expect(drawn.mock.calls.length).toBeLessThan(5)
  PlaybackStore.getState().setPreviewFrame(null)
  await showsFrame(0)
})

it('draws a standing picture again when it has gone with the GPU', async () => {
  openTestProject(SIZE, { items: [makeSolid('layer', '#ff0000')] })
  await mount()
  await shows('255 0 0')
  const device = await requestCachedDevice()
  // Emptied by hand, so red can only come back through a new drawing.
  screen().getContext('2d')!.clearRect(0, 0, 160, 90)
  device!.destroy()
  await shows('255 0 0')
})

it('plays to the end, with every frame in its time, and begins anew', async () => {
  openTestProject(SIZE, { items: [makeSolid('layer', '#ff0000', { durationInFrames: 20 })] })
  await mount()
  await showsFrame(0)
  const frames: number[] = []
  const unsubscribe = PlaybackStore.subscribe(({ currentFrame }) => frames.push(currentFrame))
  onTestFinished(unsubscribe)
  PlaybackStore.getState().play()
  await vi.waitFor(() => expect(PlaybackStore.getState().isPlaying).toBe(false))
  unsubscribe()
  // Frames may repeat or be skipped, but must not go back.
  expect(frames).toEqual(frames.toSorted((a, b) => a - b))
  await showsFrame(19)
  PlaybackStore.getState().play()
  // Checked without waiting: play at the end goes back to 0 at once.
  expect(PlaybackStore.getState().currentFrame).toBe(0)
  PlaybackStore.getState().pause()
})

/** A clip of 90 frames that each show their number. */
async function openFilm(
  mediaId: string,
  others: TimelineItem[] = [],
  { from = 0, transitions = [] as Transition[] } = {},
): Promise<void> {
  mediaBlobUrls.acquire(mediaId, await makeTestVideo({ ...SIZE, fps: 30, frames: 90, format: 'mp4' }))
  const source = { mediaId, sourceStart: 0, sourceFps: 30, sourceDuration: 90, sourceWidth: 160 }
  const fields = {
    type: 'video',
    from,
    embeddedAudioMuted: true,
    ...source,
    sourceHeight: 90,
    durationInFrames: 90,
    transform: SIZE,
  }
  openTestProject(SIZE, { items: [...others, makeSolid('film', '', fields)], transitions })
  await mount()
}

/**
 * The number drawn in the picture itself, which may differ from the frame the store calls
 * displayed.
 */
const picture = () => readFrameNumber(screen())
const showsPicture = (frame: number) => vi.waitFor(() => expect(picture()).toBe(frame))

/** Decoders get their requests only once the answered function is called. */
function holdDecoders(requests = /preseek|plan/): () => void {
  // Taken before the spy is set, so that it still sends for real.
  const post = Worker.prototype.postMessage
  const held: (() => void)[] = []
  const spy = vi.spyOn(Worker.prototype, 'postMessage')
  // A plain function, since it needs the worker it was called on as this.
  spy.mockImplementation(function (this: Worker, message, options) {
    const send = () => post.call(this, message, options as StructuredSerializeOptions)
    if (requests.test(message.type)) held.push(send)
    else send()
  })
  return () => {
    spy.mockRestore()
    for (const send of held) send()
  }
}

it('follows the playhead with the last good picture while a film is slow to decode', async () => {
  const transform = { x: 60, y: -30, width: 20, height: 20 }
  const title = makeSolid('title', '#ff0000', { trackId: 'V2', transform })
  await openFilm('slow', [title])
  await showsPicture(0)
  const release = holdDecoders()
  PlaybackStore.getState().setPreviewFrame(50)
  await showsFrame(50)
  // The preview has moved to frame 50, but the film still shows its picture 0.
  expect(picture()).toBe(0)
  ItemsStore.getState()._updateItem('title', { fillColor: '#0000ff' })
  // The title's middle, 60 right of and 30 above the centre at 80, 45. Its edit shows over the old
  // film picture, without waiting for the decoder.
  await shows('0 0 255', 140, 15)
  expect(picture()).toBe(0)
  // Asked for before the decoder has its requests, so the film must settle on 20 and not on the
  // abandoned 50.
  PlaybackStore.getState().setPreviewFrame(20)
  await showsFrame(20)
  release()
  await showsPicture(20)
  PlaybackStore.getState().setPreviewFrame(null)
  await showsPicture(0)
})

it('shows the picture of a film that belongs to the frame, scrubbed, playing and backwards', async () => {
  await openFilm('film')
  await showsPicture(0)
  // Forwards, back and far forwards, so no picture can be right by simply following the one
  // before.
  for (const frame of [50, 10, 77]) {
    PlaybackStore.getState().setPreviewFrame(frame)
    await showsPicture(frame)
  }
  PlaybackStore.getState().setPreviewFrame(null)
  await showsPicture(0)
  // What comes next is decoded before anybody presses play.
  const src = mediaBlobUrls.get('film')!
  await vi.waitFor(() =>
    expect([1, 5, 16].map((frame) => frameEngineHas(src, frame / 30))).not.toContain(false),
  )

  const shown: { frame: number; picture: number }[] = []
  const unsubscribe = PreviewCaptureStore.subscribe(({ displayedFrame }, previous) => {
    if (displayedFrame === null || displayedFrame === previous.displayedFrame) return
    shown.push({ frame: displayedFrame, picture: picture()! })
  })
  onTestFinished(unsubscribe)
  /** Until there are several pictures to compare. Where they come slowly, the film may end before. */
  const playUntil = async (hasArrived: (frame: number) => boolean) => {
    const enough = shown.length + 3
    PlaybackStore.getState().play()
    await vi.waitFor(() => {
      const { isPlaying, currentFrame } = PlaybackStore.getState()
      // Also passes when playing has stopped by itself, or the wait would fail where pictures come
      // slowly.
      expect(!isPlaying || (hasArrived(currentFrame) && shown.length >= enough)).toBe(true)
    })
    PlaybackStore.getState().pause()
    // Once at rest, an older picture will no longer do: it must be that of the playhead.
    await showsPicture(PlaybackStore.getState().currentFrame)
  }
  const drawn = vi.spyOn(RenderOrchestrator.prototype, 'renderFrame')
  await playUntil((frame) => frame >= 30)
  // The standing picture of frame 0 is already there, so playing must not draw it again.
  expect(drawn).not.toHaveBeenCalledWith(0)
  const forward = shown.length
  PlaybackStore.getState().setPlaybackRate(-1)
  await playUntil((frame) => frame <= 10)
  // An older picture may stand in while the decoder is slow, but none is ahead of its time and none returns.
  const there = shown.slice(0, forward)
  const back = shown.slice(forward)
  const pictures = (part: typeof shown) => part.map(({ picture }) => picture)
  expect(there.filter(({ frame, picture }) => picture > frame)).toEqual([])
  // Playing backwards, a picture ahead of its time has the smaller number, so the comparison is
  // turned round.
  expect(back.filter(({ frame, picture }) => picture < frame)).toEqual([])
  // Equal to its sorted self means that pictures may repeat but never return to an earlier one.
  expect(pictures(there)).toEqual(pictures(there).toSorted((a, b) => a - b))
  expect(pictures(back)).toEqual(pictures(back).toSorted((a, b) => b - a))
})

it('leaves a standing picture alone while the next transition waits for its film', async () => {
  const release = holdDecoders(/plan/)
  // The solid ends at frame 35, where the film begins, and the transition joins the two.
  const first = makeSolid('first', '#ff0000', { durationInFrames: 35 })
  await openFilm('next', [first], { from: 35, transitions: [makeTransition('first', 'film')] })
  await shows('255 0 0')
  // A canvas gives the same context each time, so this spy sees what the renderer draws with it.
  const drawn = vi.spyOn(screen().getContext('2d')!, 'drawImage')
  // There is no event to wait for, as the test is about what must not happen, so it watches for a
  // fixed time.
  await new Promise((resolve) => setTimeout(resolve, 1500))
  // Once more when the renderer is ready, but not over and over.
  expect(drawn.mock.calls.length).toBeLessThan(4)
  release()
})
