/*
 * Collects where the stored vision results of a project lie, for the main timeline and its
 * compositions alike, without repeats.
 */
import { loadProjectDocument } from '@/document/load/read-project'
import type { Project } from '@/document/records'
import { mattesOfItem } from '@/media/frames/stored-mattes'
import { type ResultPlace, storedResultId } from '@/storage/workspace/vision-format'
import { blameRequest } from './request-error'

/** The stored mattes, fills and depth maps that pictures of the project need, each once. */
export function subjectMatteKeys(project: Project): ResultPlace[] {
  return matteKeysOf(blameRequest(() => loadProjectDocument(project)).project)
}

/**
 * Expects a project that is already loaded; one without a timeline gives an empty list.
 */
export function matteKeysOf({ metadata, timeline }: Project): ResultPlace[] {
  const timelines = timeline
    ? [{ fps: metadata.fps, items: timeline.items }, ...(timeline.compositions ?? [])]
    : []
  const places = timelines.flatMap(({ fps, items }) => items.flatMap((item) => mattesOfItem(item, fps)))
  // Items that share a result have the same id, so the map keeps one place for each.
  return [...new Map(places.map((place) => [storedResultId(place), place])).values()]
}
