/*
 * Renders Lottie clips through the test renderer and reads pixels back to check timing, changed
 * colours and what happens to an animation that cannot be played. The animations come from
 * fixtures and reach the renderer as blob URLs, so they load through `src`. Edits are imitated by
 * changing what `getLiveItemSnapshot` returns while the renderer stays open. URLs and renderers
 * are cleaned up when their test ends.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import type { TimelineItem } from '@/document/records'
import {
  makeLottie,
  makeLottieFill,
  makeLottieLayer,
  makeLottieSquare,
  makeSlidingSquare,
} from '@/media/frames/lottie-fixture'
import { makeComposition, makeCompoundClip, makeNested, makeSolid } from '../frame/frame-fixture'
import { subscribeLateLotties } from '../frame/lottie-players'
import type { RenderOptions } from '../frame/orchestrator'
import { openTestRenderer } from '../frame/renderer-fixture'

/** In the middle of the frame, twice as large as the animation is. */
function makeLottieClip(animation: object, fields: Record<string, unknown> = {}): TimelineItem {
  const src = URL.createObjectURL(new Blob([JSON.stringify(animation)]))
  onTestFinished(() => URL.revokeObjectURL(src))
  return makeSolid('animation', '', {
    type: 'lottie',
    src,
    sourceWidth: 100,
    sourceHeight: 100,
    frameRate: 30,
    totalFrames: 60,
    loop: true,
    transform: { width: 160, height: 160 },
    ...fields,
  })
}

async function open(items: TimelineItem[], fields = {}, options?: RenderOptions) {
  const renderer = await openTestRenderer(makeComposition(items, fields), options)
  onTestFinished(() => renderer.orchestrator.dispose())
  return renderer
}

/** Whether the square stands on the left, in the middle or on the right. */
async function placeAt({ pixelsAt }: Awaited<ReturnType<typeof open>>, frame: number): Promise<string> {
  // The outer points lie 62 px to either side of the middle one. Two hits would join to
  // 'left,middle' and none to an empty string, so a smeared or missing square fails as well.
  const pixels = await pixelsAt(frame, [98, 90], [160, 90], [222, 90])
  return ['left', 'middle', 'right'].filter((_, at) => pixels[at]![0] > 200).join()
}

it.each(['export', 'preview'] as const)('plays in an %s, at its own time', async (mode) => {
  const renderer = await open([makeLottieClip(makeSlidingSquare())], {}, { mode })
  const places = []
  for (const frame of [0, 30, 59]) places.push(await placeAt(renderer, frame))
  expect(places).toEqual(['left', 'middle', 'right'])
  expect(renderer.orchestrator.getLeftOut()).toEqual([])
})

// With a project of 30 fps, frame 15 at double speed is animation frame 30, and a reversed clip
// begins at its last frame. The segment from 30 to 59 repeats after 30 frames, so frame 30 is back
// at its start, which is the middle.
it.each([
  [{ speed: 2 }, 15, 'middle'],
  [{ reversed: true }, 0, 'right'],
  [{ sourceStart: 30, sourceFps: 30 }, 0, 'middle'],
  [{ segmentStart: 30, segmentEnd: 59 }, 30, 'middle'],
])('plays %o', async (fields, frame, place) => {
  expect(await placeAt(await open([makeLottieClip(makeSlidingSquare(), fields)]), frame)).toBe(place)
})

it('shows changed colours inside a compound clip, and again when they change', async () => {
  const still = makeLottie([makeLottieLayer([makeLottieSquare(), makeLottieFill([1, 0, 0])])])
  const clip = makeLottieClip(still, { colorOverrides: { c0: '#00ff00' } })
  const compositionById = new Map([['inner', makeNested('inner', [clip])]])
  const { pixelsAt } = await open([makeCompoundClip('clip', 'inner')], { compositionById })
  expect((await pixelsAt(3, [160, 90]))[0]).toEqual([0, 255, 0, 255])

  // Read anew through the snapshot callback, so assigning to it edits the clip without opening
  // another renderer.
  let shown = clip
  const preview = await open([clip], {}, { mode: 'preview', getLiveItemSnapshot: () => shown })
  expect((await preview.pixelsAt(3, [160, 90]))[0]).toEqual([0, 255, 0, 255])
  // A new object under the same id; the clip drawn before keeps its green.
  shown = Object.assign({ ...clip }, { colorOverrides: { c0: '#0000ff' } })
  // Its media are opened ahead while it is drawn.
  const [pixels] = await Promise.all([
    preview.pixelsAt(3, [160, 90]),
    preview.orchestrator.preload({ priorityFrames: [3] }),
  ])
  expect(pixels[0]).toEqual([0, 0, 255, 255])
})

// Runs once for the clip itself and once nested, as the edit has to reach a clip inside another
// composition too.
it.each(['', ', inside a compound clip'])(
  'goes on with the old colours in a preview that can be drawn again%s',
  async (place) => {
    const still = makeLottie([makeLottieLayer([makeLottieSquare(), makeLottieFill([1, 0, 0])])])
    let shown = makeLottieClip(still)
    const redraw = vi.fn()
    onTestFinished(subscribeLateLotties(redraw))
    const markActivePreviewFallbackUsed = vi.fn()
    const options = {
      mode: 'preview',
      // Answers for the clip's own id alone, so the compound clip around it gets no snapshot and
      // is drawn as it was given.
      getLiveItemSnapshot: (id: string) => (id === shown.id ? shown : undefined),
      markActivePreviewFallbackUsed,
    } as const
    const compositionById = new Map([['inner', makeNested('inner', [shown])]])
    const layer = place ? makeCompoundClip('clip', 'inner') : shown
    const { pixelsAt } = await open([layer], { compositionById }, options)
    const colorAt = async (frame: number) => (await pixelsAt(frame, [160, 90]))[0]
    expect(await colorAt(3)).toEqual([255, 0, 0, 255])
    shown = Object.assign({ ...shown }, { colorOverrides: { c0: '#0000ff' } })
    // Still red right after the edit, as the player for the new colour is not there yet; the
    // callback tells that an older picture was used.
    expect(await colorAt(3)).toEqual([255, 0, 0, 255])
    expect(markActivePreviewFallbackUsed).toHaveBeenCalled()
    // The new player opens in its own time, so the test waits for the notice to draw again. Only
    // after it is blue expected.
    await vi.waitFor(() => expect(redraw).toHaveBeenCalledOnce())
    expect(await colorAt(3)).toEqual([0, 0, 255, 255])
  },
)

it('names an animation that it cannot play, or fails where a gap would mislead', async () => {
  // Valid JSON, but without layers or timing there is nothing to play.
  const items = [makeLottieClip({ w: 100 })]
  const { orchestrator } = await open(items)
  await orchestrator.renderFrame(0)
  expect(orchestrator.getLeftOut().map(({ itemId }) => itemId)).toEqual(['animation'])
  // The same clip with `strictMedia` rejects the whole frame, where the first renderer finishes it
  // and lists the clip as left out.
  const strict = await open(items, {}, { strictMedia: true })
  await expect(strict.orchestrator.renderFrame(0)).rejects.toThrow('could not be rendered')
})
