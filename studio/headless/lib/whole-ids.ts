import type { Project, Track } from '@/document/records'
import { resolveShortIds } from '@/executor/core/short-ids'
import { storedTimelines } from './project-media'

/** Fields of a request with whole ids in the place of the short ones that reads of the project print. */
export function withProjectIds<Fields>(project: Project, fields: Fields): Fields {
  const timelines = storedTimelines(project)
  const [main] = timelines
  if (!main) return fields
  const layerIds = new Set(main.items.map(({ id }) => id))
  return resolveShortIds(fields, {
    isLayer: (id) => layerIds.has(id),
    tracks: main.tracks as readonly Track[],
    timelines: () => timelines.map(({ items }) => items),
  })
}
