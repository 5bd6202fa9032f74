export interface PageRequest {
  offset: number
  limit: number
}

/** A part of a long list, and where the next one starts. */
export function pageOf<Row>(
  rows: readonly Row[],
  { offset, limit }: PageRequest,
): { page: Row[]; total: number; nextOffset: number | null } {
  const end = offset + limit
  return { page: rows.slice(offset, end), total: rows.length, nextOffset: end < rows.length ? end : null }
}
