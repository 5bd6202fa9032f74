import { layersNeededBy } from '@/animation/drivers/dependencies'
import type { Size } from '@/base/geometry'
import { adoptCompositions, compositionsBehind } from '@/document/compositions/copied-compositions'
import { liveTimeline } from '@/document/core/open-timeline'
import { CurrentProjectStore } from '@/document/core/project-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Composition, CustomShaderDefinition, TimelineItem } from '@/document/records'
import { effectTypeOfShader } from '@/document/values/custom-shader'
import { type TakenClips, takeClips } from '@/editing/clips/clip-copies'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { adoptPastedShaders } from '@/gpu/shaders/shader-commands'

/** Clips with all that shows them, so that another project can take them. */
export interface CopiedClips extends TakenClips {
  /** Null without a project. */
  projectId: string | null
  /** The size of the picture that they were made for. */
  canvas: Size
  /** Left where they were, but the clips hang on them: as a matte, a parent or the source of a link. */
  needed: TimelineItem[]
  /** What the clips and transitions play, at any depth. */
  compositions: Composition[]
  /** That draw any of it. */
  shaders: CustomShaderDefinition[]
}

/** Null when there are no such clips. */
export function copyClipsWhole(itemIds: readonly string[]): CopiedClips | null {
  const clips = takeClips(itemIds)
  if (clips.items.length === 0) return null
  const timeline = liveTimeline()
  const neededIds = new Set(layersNeededBy(itemIds, timeline))
  const compositions = compositionsBehind(clips)
  const timelines = [clips, ...compositions]
  const effectTypes = new Set(
    timelines.flatMap(({ items }) =>
      items.flatMap(({ effects = [] }) => effects.map(({ effect }) => effect.gpuEffectType)),
    ),
  )
  const transitionShaders = new Set(
    timelines.flatMap(({ transitions = [] }) => transitions.map(({ shaderId }) => shaderId)),
  )
  return {
    ...clips,
    projectId: openProjectId(),
    canvas: openTimelineCanvas(),
    needed: timeline.items.filter(({ id }) => neededIds.has(id)),
    compositions,
    shaders: ShadersStore.getState().shaders.filter(
      ({ id }) => effectTypes.has(effectTypeOfShader(id)) || transitionShaders.has(id),
    ),
  }
}

/** The clips as the open project can show them. Call it inside the command that pastes them. */
export function adoptClips(copied: CopiedClips): CopiedClips {
  const projectId = openProjectId()
  const isForeign = copied.projectId !== projectId
  const adopted = adoptCompositions(adoptPastedShaders(copied), isForeign)
  return isForeign ? { ...adopted, projectId } : adopted
}

export function openProjectId(): string | null {
  return CurrentProjectStore.getState().currentProject?.id ?? null
}
