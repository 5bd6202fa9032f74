import type { TimelineItem } from '@/document/records'

const idsByClips = new WeakMap<readonly TimelineItem[], readonly string[]>()
/** The selection and its groups by kind. */
const latest: (readonly string[])[] = []
const MOST_GROUPS = 16

/** The same list as long as it names the same clips, however they change: fields follow it. */
export function idsOf(clips: readonly TimelineItem[]): readonly string[] {
  const known = idsByClips.get(clips)
  if (known) return known
  const isNamed = (ids: readonly string[]) =>
    ids.length === clips.length && clips.every(({ id }, at) => id === ids[at])
  const ids = latest.find(isNamed) ?? clips.map(({ id }) => id)
  if (!latest.includes(ids)) latest.unshift(ids)
  latest.length = Math.min(latest.length, MOST_GROUPS)
  idsByClips.set(clips, ids)
  return ids
}
