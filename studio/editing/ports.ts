import type { AudioEnvelopes, EvaluationContext, Scene3DFor } from '@/animation/records'
import type { Matrix4 } from '@/base/matrix4'
import type {
  Canvas,
  Composition,
  ItemKeyframes,
  Marker,
  Scene3DSettings,
  TimelineItem,
  Track,
} from '@/document/records'

interface EditingPorts {
  /** Call it before layers change their parent and the answer after it: those in 3D stay where they are. */
  rebaseLayerKeys(childIds: readonly string[], frame: number, canvas: Canvas): () => void
  parentReference3DAt(parentId: string, frame: number, canvas: Canvas): Matrix4 | undefined
  /** The 3D scene that expressions of a timeline read; nothing without 3D layers. */
  makeCompositionScene3D(
    context: EvaluationContext,
    composition: {
      tracks: readonly Track[]
      items: readonly TimelineItem[]
      markers: readonly Marker[]
      scene3d?: Scene3DSettings
    },
    compositions: ReadonlyMap<string, Composition>,
  ): ReturnType<Scene3DFor>
  /** Reads the levels that the timeline's layers follow; silence until they are measured. */
  followSoundLevels(timeline: {
    tracks: readonly Track[]
    keyframes: readonly ItemKeyframes[]
    fps: number
  }): () => AudioEnvelopes | undefined
}

/** What edits need of 3D scenes and of sound; filled at the page's start. */
export const editingPorts: EditingPorts = {
  rebaseLayerKeys: () => () => {},
  parentReference3DAt: () => undefined,
  makeCompositionScene3D: () => undefined,
  followSoundLevels: () => () => undefined,
}
