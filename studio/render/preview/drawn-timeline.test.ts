/*
 * Checks the timeline as the preview draws it, on small test projects: how reversed clips are
 * replaced by their reversed copies, and in which order media files are opened around the
 * playhead.
 */
import { expect, it, vi } from 'vitest'
import { ItemsStore } from '@/document/core/items-store'
import { documentPorts } from '@/document/load/ports'
import { makeNested, makeSolid } from '../frame/frame-fixture'
import { drawnItem, drawnTimeline } from './drawn-timeline'
import { openTestProject } from './open-project-fixture'
import { openTimelineMedia } from './timeline-media'

it('plays reversed clips forward from their copies, and keeps each as one object', () => {
  const source = { type: 'video', src: 'film', sourceStart: 0, sourceEnd: 60, sourceDuration: 60 }
  const reversed = makeSolid('clip', '', { ...source, isReversed: true, reverseConformPreviewSrc: 'copy' })
  const compositions = [makeNested('inner', [reversed], { width: 16, height: 9 })]
  openTestProject({ width: 16, height: 9 }, { items: [reversed, makeSolid('other', '')], compositions })
  const clip = drawnItem('clip')
  expect(clip).toMatchObject({ src: 'copy', sourceStart: 0 })
  expect(clip?.isReversed).toBeUndefined()
  // Clips inside a composition are replaced as well, not just those on the main timeline.
  expect(drawnTimeline().compositionById.get('inner')?.items[0]?.src).toBe('copy')
  ItemsStore.getState()._moveItem('other', 10)
  // Compared by identity: moving another item must not make a new object for this clip.
  expect(drawnItem('clip')).toBe(clip)
})

it('opens the files of the shown frame first, and waits for no other', async () => {
  const film = (id: string, from: number) =>
    makeSolid(id, '', { type: 'video', mediaId: id, from, durationInFrames: 10 })
  const items = [film('asleep', 0), film('here', 5000), film('far', 60_000)]
  openTestProject({ width: 16, height: 9 }, { items })
  const resolve = vi.spyOn(documentPorts, 'resolveMediaUrl')
  // The address of 'asleep' never arrives, so the await below would hang if opening waited for
  // files outside the shown frame.
  resolve.mockImplementation((id) => (id === 'asleep' ? new Promise(() => {}) : Promise.resolve(id)))
  await openTimelineMedia(drawnTimeline(), 5000)
  // 'here' comes first although 'asleep' stands before it in the items.
  expect(resolve.mock.calls.flat()).toEqual(['here', 'asleep'])
  // Null means that this frame has nothing left to wait for, whereas frame 0 still waits for
  // 'asleep'.
  expect(openTimelineMedia(drawnTimeline(), 5000)).toBeNull()
  expect(openTimelineMedia(drawnTimeline(), 0)).not.toBeNull()
  // A file that is half an hour away opens when the playhead comes near.
  expect(resolve).not.toHaveBeenCalledWith('far')
  // Now 'far' is 10,000 frames ahead instead of 55,000, which is near enough to open it.
  openTimelineMedia(drawnTimeline(), 50_000)
  expect(resolve).toHaveBeenCalledWith('far')
})
