import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { documentPorts } from '@/document/load/ports'
import type { VideoItem } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import type { MediaMetadata } from '@/storage/records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { exportPorts } from '../export/ports'
import { createSquareRenderer } from '../export/renderer-fixture'
import type { ExportComposition } from '../records'
import { restoreReversedCopies } from './restore-copies'
import { reverseConformService } from './reverse-conform-service'

const rendered: ExportComposition[] = []

beforeAll(async () => {
  await openTestWorkspace()
  documentPorts.resolveMediaUrl = async () => 'blob:film'
  // One entry for each render, so the length of `rendered` counts them.
  exportPorts.createCompositionRenderer = (composition, ...target) => {
    rendered.push(composition)
    return createSquareRenderer(composition, ...target)
  }
})
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {})
  rendered.length = 0
})

function addMedia(id: string, fields: Partial<MediaMetadata> = {}): void {
  // The content hash goes into the path of a copy; giving another one stands for a relinked file.
  const media = { id, mimeType: 'video/mp4', fileSize: 1, contentHash: 'first', ...fields } as MediaMetadata
  MediaLibraryStore.getState().prependMediaItem(media)
}

/**
 * Six frames out of a source of twelve, from `sourceStart` on.
 */
const clipOf = (id: string, mediaId: string, sourceStart = 0) =>
  makeClip(id, 'V1', 0, 6, {
    mediaId,
    sourceStart,
    sourceEnd: sourceStart + 6,
    sourceDuration: 12,
    sourceWidth: 64,
    sourceHeight: 36,
  })

const conform = (quality: 'full' | 'preview', ...videoItems: ReturnType<typeof clipOf>[]) =>
  reverseConformService.conform({
    videoItems,
    timelineFps: 30,
    quality,
    signal: new AbortController().signal,
  })

it('renders each copy once, until the file behind the medium is another', async () => {
  addMedia('film')
  const [first, same, other] = await conform(
    'full',
    clipOf('a', 'film'),
    clipOf('b', 'film'),
    clipOf('c', 'film', 3),
  )
  // Two renders for three clips: `a` and `b` show the same frames, and `c` starts at 3.
  expect(rendered.map(({ durationInFrames }) => durationInFrames)).toEqual([6, 6])
  expect([same!.src, other!.src === first!.src]).toEqual([first!.src, false])

  // Releasing drops the address but leaves the stored file, so the next call gets the same key
  // without a third render.
  reverseConformService.releaseUrls(['film'])
  expect(ObjectUrlRegistry.has(first!.src)).toBe(false)
  const [again] = await conform('full', clipOf('a', 'film'))
  expect([again!.key, rendered.length]).toEqual([first!.key, 2])

  addMedia('film', { contentHash: 'relinked' })
  const [relinked] = await conform('full', clipOf('a', 'film'))
  // The id is the same, but the new hash leads to another path, where nothing is stored yet.
  expect([relinked!.path === first!.path, rendered.length]).toEqual([false, 3])
})

it('finds the copies of an earlier session, and renders none', async () => {
  addMedia('kept')
  const clip = { ...clipOf('a', 'kept'), isReversed: true } as VideoItem
  expect(await reverseConformService.findStored(clip, 30)).toEqual([])
  // In the order in which `findStored` answers: full, then preview.
  const made = [...(await conform('full', clip)), ...(await conform('preview', clip))]
  // Forgets the two renders above, so that the last check sees those of the lookup alone.
  rendered.length = 0
  expect(await reverseConformService.findStored(clip, 30)).toEqual(made)
  fillTimeline({ items: [clip] })
  await restoreReversedCopies()
  // Twelve frames at 30 a second are far below the limit for whole-source previews, hence the
  // source-level flag.
  expect(ItemsStore.getState().itemById.get('a')).toMatchObject({
    reverseConformSrc: made[0]!.src,
    reverseConformPreviewSrc: made[1]!.src,
    reverseConformPreviewIsSourceLevel: true,
    reverseConformStatus: 'ready',
  })
  expect(rendered).toEqual([])
})

it('previews all clips of a short source from one copy', async () => {
  addMedia('short')
  // The clips show different halves, yet the preview covers all twelve frames and is rendered
  // once.
  const results = await conform('preview', clipOf('a', 'short'), clipOf('b', 'short', 3))
  expect(new Set(results.map(({ src }) => src)).size).toBe(1)
  // The result still names the clip that asked, though the file is shared.
  expect(results[1]).toMatchObject({ itemId: 'b', isSourceLevel: true, sourceDuration: 12, conformFps: 30 })
  expect(rendered.map(({ durationInFrames }) => durationInFrames)).toEqual([12])
})

it('leaves films alone that a copy could not hold', async () => {
  addMedia('clear', { alphaInterpretation: 'straight' })
  addMedia('bright', { sourceColor: { transfer: 'pq', primaries: 'bt2020' } })
  // One has transparency, the other a source colour; both are passed over without an error.
  expect(await conform('full', clipOf('a', 'clear'), clipOf('b', 'bright'))).toEqual([])
})

it('stops when it is cancelled', async () => {
  addMedia('long')
  const controller = new AbortController()
  const request = { videoItems: [clipOf('a', 'long')], timelineFps: 30, quality: 'full' } as const
  // Aborts at the first progress report, while the copy is still being made.
  const onProgress = () => controller.abort()
  const work = reverseConformService.conform({ ...request, signal: controller.signal, onProgress })
  await expect(work).rejects.toThrow()
  await conform('full', clipOf('a', 'long'))
  // The cancelled render left no file to take, so the second call had to render again.
  expect(rendered).toHaveLength(2)
})
