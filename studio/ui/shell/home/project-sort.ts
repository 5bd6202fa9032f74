/*
 * Holds the sort choices offered to the person and orders project summaries by one of them. The
 * sort copies its input and takes a field and a direction, which a choice from the list supplies.
 */
import { compareNames } from '@/base/names'
import type { ProjectSummary } from '@/storage/records'

export type SortField = 'name' | 'createdAt' | 'updatedAt' | 'resolution'
export type SortDirection = 'asc' | 'desc'

/** The choices of the projects page; their names stand under `projects.sort`. */
export const SORT_OPTIONS = [
  { value: 'updated', field: 'updatedAt', direction: 'desc' },
  { value: 'created', field: 'createdAt', direction: 'desc' },
  { value: 'name', field: 'name', direction: 'asc' },
  { value: 'resolution', field: 'resolution', direction: 'desc' },
] as const satisfies readonly { value: string; field: SortField; direction: SortDirection }[]

/** A new list; equal projects keep their order. */
export function sortProjects(
  projects: readonly ProjectSummary[],
  field: SortField,
  direction: SortDirection = 'desc',
): ProjectSummary[] {
  // Turning the comparison, not the sorted list, leaves ties in their incoming order for desc too.
  const sign = direction === 'asc' ? 1 : -1
  return [...projects].sort((a, b) => sign * compare(a, b, field))
}

function compare(a: ProjectSummary, b: ProjectSummary, field: SortField): number {
  if (field === 'name') return compareNames(a.name, b.name)
  if (field === 'resolution') return pixelsOf(a) - pixelsOf(b)
  return a[field] - b[field]
}

/**
 * A missing width or height counts as 0, so such projects come last under desc; 1920 × 1080 and
 * 1080 × 1920 tie at 2073600.
 */
function pixelsOf({ metadata }: ProjectSummary): number {
  return (metadata?.width ?? 0) * (metadata?.height ?? 0)
}
