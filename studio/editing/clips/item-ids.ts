/**
 * Keeps order and duplicates; null gives an empty list, which flatMap drops.
 */
export function idsOf(records: readonly ({ id: string } | null)[]): string[] {
  return records.flatMap((record) => record?.id ?? [])
}
