/*
 * Tests the hook for animated frames in a real page, with small generated GIFs and a spied frame
 * cache. A bare component calls the hook at each render and leaves the result in a shared
 * variable, which the tests poll, since rendering and decoding finish later. All tests share one
 * React root, so it is emptied after each of them.
 */
import { createRoot } from 'react-dom/client'
import { afterEach, expect, it, vi } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ImageItem } from '@/document/records'
import { TimelineViewportStore } from '@/editing/interaction/viewport'
import { gifFrameCache } from '@/media/frames/animated-images'
import { makeTestGif } from '@/media/media-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { mediaBlobUrls } from '@/storage/library/media-urls'
import type { MediaMetadata } from '@/storage/records'
import { extractAnimatedImageFrames } from './animated-frames'
import { AnimatedTiles } from './animated-tiles'

type Shown = ReturnType<typeof extractAnimatedImageFrames>

const root = createRoot(document.body.appendChild(document.createElement('div')))
let shown: Shown

/**
 * A hook can run only inside a component; this one draws nothing and takes the hook's request as
 * its props.
 */
function Clip(request: Parameters<typeof extractAnimatedImageFrames>[0]) {
  shown = extractAnimatedImageFrames(request)
  return null
}

afterEach(() => {
  // Unmounts the clip, so that the next test begins with fresh hook state.
  root.render(null)
  vi.restoreAllMocks()
})

it('decodes an animation once its clip has been in view', async () => {
  const getFrames = vi.spyOn(gifFrameCache, 'getGifFrames')
  const blobUrl = URL.createObjectURL(makeTestGif(4, 4, ['#ff0000', '#0000ff'], 100))
  root.render(<Clip mediaId="gif" blobUrl={blobUrl} isVisible={false} />)
  await vi.waitFor(() => expect(shown).toMatchObject({ frames: null, isLoading: false }))
  expect(shown.getFrameAtTime(0)).toBeNull()
  // Out of view, the address alone must not start the decoding.
  expect(getFrames).not.toHaveBeenCalled()
  root.render(<Clip mediaId="gif" blobUrl={blobUrl} isVisible />)
  await vi.waitFor(() => expect(getFrames).toHaveBeenCalled())
  // The clip leaves the view again after the request: the result must still arrive, and the count
  // below shows that nothing was asked twice.
  root.render(<Clip mediaId="gif" blobUrl={blobUrl} isVisible={false} />)
  await vi.waitFor(() => expect(shown).toMatchObject({ isComplete: true, progress: 100, totalDuration: 200 }))
  // Two frames of 100 ms make the total of 200, so the moment 150 falls in the second, at index 1.
  expect(shown.getFrameAtTime(150)).toBe(shown.frames![1])
  expect(getFrames).toHaveBeenCalledTimes(1)
})

it('shows the moments of a clip that was stored, and so has no address', async () => {
  const getFrames = vi.spyOn(gifFrameCache, 'getGifFrames')
  // The tiles are given no address, so the call expected below must carry the one registered here
  // under the media id.
  const url = mediaBlobUrls.acquire('stored', makeTestGif(4, 4, ['#ff0000', '#0000ff'], 100))
  const media = { id: 'stored', mimeType: 'image/gif' } as MediaMetadata
  MediaLibraryStore.setState({ mediaById: { stored: media } })
  TimelineViewportStore.setState({ scrollLeft: 0, viewportWidth: 800 })
  const item = makeClip('clip', 'V1', 0, 90, { type: 'image', mediaId: 'stored' }) as ImageItem
  root.render(<AnimatedTiles item={item} mediaId="stored" fps={30} />)
  await vi.waitFor(() => expect(getFrames).toHaveBeenCalledWith('stored', url, expect.anything()))
})

it.each([
  [new Error('Aborted'), null],
  [new Error('Damaged file'), 'Damaged file'],
  [new Error(), 'Failed to extract GIF frames'],
])('tells of a failure unless it was wanted: %s', async (failure, error) => {
  vi.spyOn(gifFrameCache, 'getGifFrames').mockRejectedValue(failure)
  // A key for each case mounts a new clip; one already mounted would not ask again with the same
  // props.
  root.render(<Clip key={String(error)} mediaId="broken" blobUrl="blob:x" isVisible />)
  // Waits for the call first: the idle state also has no loading and no error, and would satisfy
  // the aborted case before anything had happened.
  await vi.waitFor(() => expect(gifFrameCache.getGifFrames).toHaveBeenCalled())
  await vi.waitFor(() => expect(shown).toMatchObject({ isLoading: false, error }))
})
