/*
 * Sends a small timeline through the round trip and checks which media references change and which
 * stay.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { Track } from '@/document/records'
import { bundleRoundTripView } from './bundle-round-trip'

it('shows a timeline as it is after its media have got new ids', () => {
  // Refers to two media in two ways, by `mediaId` and by a `media:` address, and both must be
  // renamed.
  const film = makeClip('a', 'V1', 0, 30, { mediaId: 'film', src: 'blob:film', audioSrc: 'media:sound' })
  const tracks = [
    { id: 'V1', order: 0, items: [film] },
    { id: 'V2', order: 1, items: [makeClip('b', 'V2', 0, 30, { mediaId: 'elsewhere' })] },
  ] as Track[]
  // `elsewhere` is left out on purpose: an id without a new counterpart must come through as it
  // was.
  const media = ['film', 'sound'].map((mediaId) => ({ mediaId, url: `/${mediaId}` }))
  const view = bundleRoundTripView({ media, tracks, fps: 25 })

  expect(view).toMatchObject({ fps: 25, media: [{ mediaId: 'film-imported', url: '/film' }, {}] })
  expect(view.tracks.map(({ items }) => items.map(({ mediaId }) => mediaId))).toEqual([
    ['film-imported'],
    ['elsewhere'],
  ])
  const [imported] = view.tracks[0]!.items
  expect(imported).toMatchObject({ id: 'a', audioSrc: 'media:sound-imported' })
  // A blob address belongs to the session that made it, so it must not survive the trip.
  expect(imported!.src).toBeUndefined()
})
