import type { StoredTimeline } from '@/document/records'
import { convertTimelineToComposition } from '@/media/export/export-composition'
import type { ExportComposition } from '@/media/records'
import type { LoadedProject } from './load-project'

/** The flat view of a project that renders and checks start from. */
export type RenderData = Omit<Parameters<typeof convertTimelineToComposition>[0], 'inPoint' | 'outPoint'>

export function renderDataOf({ metadata, fonts, timeline }: LoadedProject['project']): RenderData {
  const { loudness: _, ...canvas } = metadata
  const { tracks, items, transitions = [], keyframes = [], markers, compositions = [] } = timeline
  const { shaders, busAudioEq, masterBusDb }: StoredTimeline = timeline
  return {
    ...canvas,
    tracks,
    items,
    transitions,
    keyframes,
    markers,
    compositions,
    fonts,
    shaders,
    busAudioEq,
    masterBusDb,
  }
}

/** The timeline as it is drawn, or the frames of it between two points. */
export function compositionOf(
  data: RenderData,
  range: { inPoint?: number | null; outPoint?: number | null } = {},
): ExportComposition {
  return convertTimelineToComposition({ ...data, ...range })
}
