import { newId } from '@/base/ids'
import { newReason, TextError } from '@/base/text-error'
import { addMediaLinks } from '@/storage/workspace/media-links'
import { getMedia } from '@/storage/workspace/media-records'
import { createProject } from '@/storage/workspace/project-list'
import { FRAME_PRESETS } from '../home/frame-presets'
import type { RequestChips } from '../records'
import { seriesBriefMarkdown } from './series-brief'
import { copyStyleToProject } from './series-files'
import { addEpisode, episodeOf, removeEpisode, SeriesError, type SeriesRecord } from './series-record'
import { SeriesStore, updateSeriesRecord } from './series-store'

const LONGEST_PROJECT_NAME = 100

/** What a request for an episode has to keep to. */
export function seriesRequestChips({ id, name, sound, look, flow, canvas }: SeriesRecord): RequestChips {
  const { presenter, voice, language } = sound
  const { captionLook } = look
  const preset = FRAME_PRESETS.find(({ width, height }) => width === canvas.width && height === canvas.height)
  return {
    series: { id, name },
    ...(presenter?.id && {
      avatar: {
        id: presenter.id,
        name: presenter.name,
        ...(presenter.image && { image: presenter.image }),
      },
    }),
    ...(voice?.id && { voice: { id: voice.id, name: voice.name } }),
    ...(flow.seconds >= 1 && { length: Math.round(flow.seconds) }),
    ...(preset && { frame: preset.id }),
    ...(captionLook?.id && { look: { id: captionLook.id, name: captionLook.name } }),
    ...(language && { language }),
  }
}

/** In place of `createProject`: what it makes is the next episode. */
export function seriesEpisodeCreator(seriesId: string, title: string): typeof createProject {
  return async (_settings, projectId = newId()) => {
    await SeriesStore.getState().load()
    const series = SeriesStore.getState().series.find(({ id }) => id === seriesId)
    if (!series) throw new SeriesError(newReason('errors.seriesGone'))
    let made: Awaited<ReturnType<typeof createProject>> = { success: false }
    await createSeriesEpisode(series, projectId, title, async (settings, id) => {
      made = await createProject(settings, id)
      return made
    })
    return made
  }
}

/** Makes the project of the next episode, with the series' style in it; a failed one leaves the series as it was. */
export async function createSeriesEpisode(
  series: SeriesRecord,
  projectId: string,
  title: string,
  create: typeof createProject,
  check: () => void = () => {},
): Promise<SeriesRecord> {
  const updated = await updateSeriesRecord(series.id, (record) =>
    addEpisode(record, { projectId, title }, Date.now()),
  )
  const episode = episodeOf(updated, projectId)!
  try {
    check()
    const name = `${updated.name} ${episode.number}: ${episode.title}`.slice(0, LONGEST_PROJECT_NAME)
    const { project, error } = await create({ name, description: '', ...updated.canvas }, projectId)
    if (!project) throw new TextError(error ?? newReason('errors.projectNotMade'))
    check()
    const brief = new Blob([seriesBriefMarkdown(updated, episode.number)], { type: 'text/plain' })
    await copyStyleToProject(updated, projectId, [{ path: 'series.md', data: brief }])
    const { music } = updated.sound
    if (music && (await getMedia(music.mediaId))) await addMediaLinks(projectId, [music.mediaId])
    check()
  } catch (error) {
    await updateSeriesRecord(series.id, (record) => removeEpisode(record, projectId, Date.now())).catch(
      () => {},
    )
    throw error
  }
  return updated
}
