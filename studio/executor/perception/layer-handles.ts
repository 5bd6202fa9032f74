export const MIN_HANDLE_LENGTH = 6

/**
 * The shortest start of each id that no other id shares. An id that is the start of another one has none: it stands
 * whole.
 */
export function layerHandles(ids: Iterable<string>): ReadonlyMap<string, string> {
  const sorted = [...new Set(ids)].sort()
  const handles = new Map<string, string>()
  for (const [index, id] of sorted.entries()) {
    const shared = Math.max(sharedStart(id, sorted[index - 1]), sharedStart(id, sorted[index + 1]))
    if (shared < id.length) handles.set(id, id.slice(0, Math.max(MIN_HANDLE_LENGTH, shared + 1)))
  }
  return handles
}

function sharedStart(id: string, other = ''): number {
  let length = 0
  while (length < id.length && id[length] === other[length]) length++
  return length
}
