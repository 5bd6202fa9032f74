/*
 * Joins the episodes of a series with the current project list, so the result follows changes in
 * either of them.
 */
import { useStore } from '@/base/use-store'
import type { SeriesEpisode, SeriesRecord } from '@/creation/series/series-record'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'

export interface LiveEpisode extends SeriesEpisode {
  project: ProjectSummary
  /** Nothing was made in it yet. */
  isDraft: boolean
}

/** The episodes whose projects are still there, the latest first. */
export function useLiveEpisodes({ episodes }: SeriesRecord): LiveEpisode[] {
  const projects = useStore(useProjectList, (state) => state.projects)
  const projectById = new Map(projects.map((project) => [project.id, project]))
  return episodes
    .flatMap((episode) => {
      // An episode without a project gives an empty array, which flatMap drops: episodes 1, 2 and
      // 3 with the project of 2 missing come out as 3, 1.
      const project = projectById.get(episode.projectId)
      return project ? { ...episode, project, isDraft: !project.thumbnail && !project.thumbnailId } : []
    })
    .sort((a, b) => b.number - a.number)
}
