import { isSeeThrough } from '@/base/color'
import type { Size } from '@/base/geometry'
import { getTimelineForComposition } from '@/document/compositions/compositions'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { captionLanguageOf } from '@/media/export/composition-cues'
import type { ExportColorSpace, ExportSettings } from '@/media/records'

/** The open timeline, as far as the export settings depend on it. */
export interface ExportSource extends Size {
  name: string
  fps: number
  colorSpace: ExportColorSpace
  loudness: NonNullable<ExportSettings['loudness']>
  /** Of its captions; empty where there are none. */
  captionLanguages: string[]
  isTransparent: boolean
  /** Between the in and the out point; null is the beginning or the end. */
  span: { inPoint: number | null; outPoint: number | null } | null
}

export function readExportSource(): ExportSource {
  const { activeCompositionId } = CompositionNavigationStore.getState()
  const { currentProject } = CurrentProjectStore.getState()
  const view = getTimelineForComposition(activeCompositionId)
  const { width, height, fps, colorSpace = 'srgb', items, inPoint, outPoint, backgroundColor } = view
  return {
    width,
    height,
    fps,
    colorSpace,
    name: (activeCompositionId ? view.name : currentProject?.name) ?? '',
    loudness: currentProject?.metadata.loudness ?? 'off',
    captionLanguages: [...new Set(items.filter(({ type }) => type === 'subtitle').map(captionLanguageOf))],
    isTransparent: isSeeThrough(backgroundColor),
    span: inPoint === null && outPoint === null ? null : { inPoint, outPoint },
  }
}
