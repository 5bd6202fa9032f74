import { ItemsStore } from '@/document/core/items-store'

const TRACK_FIELD = /^(?:source|target)?trackIds?$/i

/** The arguments of a call with track ids in the place of the `T<n>` that snapshots print, T1 the top-most track. */
export function withTrackIds<Args>(args: Args): Args {
  const { tracks } = ItemsStore.getState()
  const stack = tracks.toSorted((a, b) => a.order - b.order)
  const idOf = new Map(stack.map((track, index) => [`T${index + 1}`, track.id]))
  const known = new Set(tracks.map((track) => track.id))
  const resolve = (value: unknown, isTrack: boolean): unknown => {
    if (typeof value === 'string') return (isTrack && !known.has(value) && idOf.get(value)) || value
    if (Array.isArray(value)) return value.map((entry) => resolve(entry, isTrack))
    if (typeof value !== 'object' || value === null) return value
    return Object.fromEntries(
      Object.entries(value).map(([field, entry]) => [field, resolve(entry, TRACK_FIELD.test(field))]),
    )
  }
  return resolve(args, false) as Args
}
