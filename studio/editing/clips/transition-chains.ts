/*
 * Groups clips into rows by first walking left to a row's start, then right along it, leaving out
 * clips that were not named.
 */
import type { Transition } from '@/document/records'

interface TransitionsOfClip {
  incoming?: Pick<Transition, 'leftClipId'>
  outgoing?: Pick<Transition, 'rightClipId'>
}

/** The named clips in rows that transitions join, each from its first clip on. */
export function transitionChains(
  clipIds: readonly string[],
  transitionsByClipId: ReadonlyMap<string, TransitionsOfClip>,
): string[][] {
  const open = new Set(clipIds)
  return clipIds.flatMap((clipId) => {
    if (!open.has(clipId)) return []
    const before = new Set([clipId])
    // A set being looped over also visits what is added meanwhile, and ignores repeats, so even a
    // ring ends. From B in A-B-C it holds B, A.
    for (const id of before) {
      const left = transitionsByClipId.get(id)?.incoming?.leftClipId
      if (left !== undefined && open.has(left)) before.add(left)
    }
    const chain = new Set([...before].slice(-1))
    for (const id of chain) {
      open.delete(id)
      const right = transitionsByClipId.get(id)?.outgoing?.rightClipId
      if (right !== undefined && open.has(right)) chain.add(right)
    }
    return [[...chain]]
  })
}
