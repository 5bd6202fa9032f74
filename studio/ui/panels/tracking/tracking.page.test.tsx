/*
 * Runs commands of the timeline clip menu in a real browser on drawn films and photos whose right
 * answers can be computed: tracking a point and following it, splitting at scene changes, and
 * reframing. The setup opens a test workspace, draws the tracked film and mounts one React root
 * that the tests share. Each test fills the stores, renders the menu of one clip through show,
 * picks entries by their visible names and reads the result back from the stores. Tracking,
 * splitting and reframing may finish after the click returns, so their results are polled first.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { resyncTrackFollowers } from '@/animation/follow/track-follow'
import { HistoryStore, registerEditFollowUp } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, Project } from '@/document/records'
import { drawSpots, makeDrawnFilm } from '@/executor/tracking/drawn-film-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { ClipContextMenu } from '@/ui/timeline/clips/clip-menu'
import '@/ui/kit/theme.css'
import { TrackPicker } from './track-picker'

const SIZE = { width: 640, height: 360 }
/**
 * Half the project size on both axes, so a project point is halved to get a click position.
 */
const PLAYER = { width: 320, height: 180 }
const FRAMES = 20
/**
 * The true path in project pixels, used by both the drawing and the checks: (150, 200) at frame 0,
 * (270, 160) at frame 10 and (378, 124) at frame 19.
 */
const ballAt = (frame: number) => ({ x: 150 + 12 * frame, y: 200 - 4 * frame })

let root: Root
const item = (id: string) => ItemsStore.getState().itemById.get(id)!

function show(menuOf?: string): void {
  // Without an id there is no request and the same root renders the picker alone, which is how the
  // menu gets closed. An x of 400 starts the menu to the right of the 320 pixel wide player.
  const request = menuOf && { itemId: menuOf, at: { x: 400, y: 20 }, closerEdge: 'left' as const }
  root.render(
    <>
      <div style={{ position: 'fixed', left: 0, top: 0, ...PLAYER }}>
        <TrackPicker playerSize={PLAYER} projectSize={SIZE} />
      </div>
      {request && <ClipContextMenu request={request} onClose={() => show()} />}
    </>,
  )
}

beforeAll(async () => {
  await openTestWorkspace()
  await page.viewport(900, 700)
  const film = await makeDrawnFilm({ ...SIZE, fps: 30, frames: FRAMES }, (context, frame) => {
    drawSpots(context, { x: 0, y: 0, ...SIZE }, 1, 50)
    // The ball is drawn after the background, which would otherwise cover it; the offset of 30
    // centres its 60 pixel square on the path.
    const { x, y } = ballAt(frame)
    drawSpots(context, { x: x - 30, y: y - 30, width: 60, height: 60 }, 3, 14)
  })
  mediaBlobUrls.acquire('media', film)
  const currentProject = { id: 'film', name: 'Film', metadata: { ...SIZE, fps: 30 } } as Project
  CurrentProjectStore.setState({ currentProject })
  registerEditFollowUp('track-followers', resyncTrackFollowers)
  const transform = { x: 0, y: 0, ...SIZE, rotation: 0, opacity: 1 }
  fillTimeline({
    items: [
      makeClip('shot', 'V1', 0, FRAMES, { sourceWidth: 640, sourceHeight: 360, transform }),
      makeClip('title', 'V2', 0, FRAMES, {
        type: 'text',
        text: 'Ball',
        mediaId: undefined,
        transform: { ...transform, width: 100, height: 40 },
      } as never),
    ],
  })
  // The playhead stands inside the film, so a full track has to run both ways from the clicked
  // frame.
  PlaybackStore.setState({ currentFrame: 10 })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterAll(() => root.unmount())

test('a person tracks a point of a clip and lets a title follow it', async () => {
  show('shot')
  await userEvent.hover(page.getByRole('menuitem', { name: 'Track motion' }))
  await userEvent.click(page.getByRole('menuitem', { name: 'A point…' }))
  const picture = page.getByRole('button', { name: 'Click a point on the preview' })
  // The click has to hit the ball where it is at the playhead: (270, 160) in the project is (135,
  // 80) on the player.
  const ball = ballAt(10)
  await userEvent.click(picture, { position: { x: ball.x / 2, y: ball.y / 2 } })
  await vi.waitFor(() => expect(item('shot').motionTracks).toHaveLength(1))

  // Also on the frames before the playhead.
  const { samples } = item('shot').motionTracks![0]!
  expect(samples.map(({ frame }) => frame)).toEqual(Array.from({ length: FRAMES }, (_, frame) => frame))
  // Straight distance from the true point for each frame. The worst one is checked, so a single
  // drifted frame fails the test.
  const misses = samples.map(({ frame, x, y }) => Math.hypot(x - ballAt(frame).x, y - ballAt(frame).y))
  expect(Math.max(...misses)).toBeLessThan(1.5)

  show('title')
  await userEvent.hover(page.getByRole('menuitem', { name: 'Follow a track' }))
  await userEvent.click(page.getByRole('menuitem', { name: /shot/ }))
  const lane = KeyframesStore.getState().getKeyframesForItem('title')!.vectorProperties![0]!
  // The follower's positions count from the canvas centre at (320, 180), so the ball's end at
  // (378, 124) becomes (58, -56). With a precision of -0.5, closeTo accepts a difference below
  // 10^0.5 / 2, about 1.58 pixels.
  const last = ballAt(FRAMES - 1)
  expect(lane.keyframes.at(-1)!.value).toEqual({
    x: expect.closeTo(last.x - 320, -0.5),
    y: expect.closeTo(last.y - 180, -0.5),
  })

  show('title')
  await userEvent.click(page.getByRole('menuitem', { name: 'Stop following' }))
  expect(item('title').trackFollow).toBeUndefined()
})

test('a person splits a film at the frames that first show another shot, whatever its rate and speed', async () => {
  // The shots change at source frames 13 and 37, which is 0.52 s and 1.48 s, and neither falls on
  // a whole frame at 30 fps.
  const film = await makeDrawnFilm({ ...SIZE, fps: 25, frames: 50 }, (context, frame) =>
    drawSpots(context, { x: 0, y: 0, ...SIZE }, frame < 13 ? 1 : frame < 37 ? 2 : 3, 90),
  )
  mediaBlobUrls.acquire('shots', film)
  const media = { id: 'shots', fileName: 'shots.mp4', mimeType: 'video/mp4', duration: 2 } as MediaMetadata
  MediaLibraryStore.getState().replaceMediaItems([media])
  const source = { mediaId: 'shots', sourceStart: 0, sourceEnd: 50, sourceDuration: 50, sourceFps: 25 }
  const twice = { property: 'speedRamp', keyframes: [{ id: 'key', frame: 0, value: 2, easing: 'linear' }] }
  // At normal speed the changes lie 15.6 and 44.4 timeline frames into the clip; rounded to 16 and
  // 44 and added to its start at 10 they give 26 and 54. At double speed they lie at 7.8 and 22.2,
  // so 8 and 22 give 18 and 32, and 30 frames are enough for the whole source.
  for (const { end, properties, starts } of [
    { end: 70, properties: [], starts: [10, 26, 54] },
    { end: 40, properties: [twice], starts: [10, 18, 32] },
  ]) {
    fillTimeline({
      items: [makeClip('shots', 'V1', 10, end, source)],
      keyframes: [{ itemId: 'shots', properties } as ItemKeyframes],
    })
    show('shots')
    await userEvent.hover(page.getByRole('menuitem', { name: 'Split at scene changes' }))
    await userEvent.click(page.getByRole('menuitem', { name: 'Fast' }))
    // Read anew at each poll. A set makes the order of the items and repeated starts irrelevant.
    const found = () => new Set(ItemsStore.getState().items.map(({ from }) => from))
    await vi.waitFor(() => expect(found()).toEqual(new Set(starts)))
  }
})

test('all selected photos of another shape cover the canvas in one step', async () => {
  // Each photo is 360 high at its own ratio, so the widths start at 480, 270 and 640, and only the
  // last already spans the canvas.
  const photo = (id: string, from: number, width: number, height: number) =>
    makeClip(id, 'V1', from, from + 10, {
      ...{ type: 'image', sourceWidth: width, sourceHeight: height },
      transform: { x: 0, y: 0, width: (360 * width) / height, height: 360, rotation: 0, opacity: 1 },
    })
  fillTimeline({ items: [photo('a', 0, 400, 300), photo('b', 10, 300, 400), photo('wide', 20, 1280, 720)] })
  SelectionStore.getState().selectItems(['a', 'b', 'wide'])
  // Taken before the command; the length check at the end works only if the store replaces this
  // array instead of pushing to it.
  const { undoStack } = HistoryStore.getState()
  show('a')
  await userEvent.hover(page.getByRole('menuitem', { name: 'Reframe for the canvas' }))
  await userEvent.click(page.getByRole('menuitem', { name: 'Keep the middle' }))
  // The other widths are read as soon as this one has arrived, so photo a must have changed by
  // then too.
  await vi.waitFor(() => expect(item('b').transform!.width).toBeCloseTo(640))
  expect([item('a').transform!.width, item('wide').transform!.width]).toEqual([640, 640])
  expect(HistoryStore.getState().undoStack).toHaveLength(undoStack.length + 1)
})
