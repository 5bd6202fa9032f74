import type { ItemKeyframes, ItemTransform, TextItem } from '@/document/records'
import type { EvaluationSession, FittedCanvas, TransformSource } from './records'

interface AnimationPorts {
  /** The box grown to its text as it reads at that frame of the clip. */
  fitTextItemBox(
    item: TextItem,
    transform: ItemTransform,
    at: {
      keyframes?: ItemKeyframes
      relativeFrame: number
      canvas: FittedCanvas
      textFitHeights?: Map<string, number>
    },
  ): ItemTransform
  /** What the layers of the open timeline read besides each other, while a follow looks at it. */
  surroundingsOfOpenTimeline(): Pick<TransformSource, 'compositions' | 'activeCameraAt'> & {
    evaluationSession?: EvaluationSession
  }
}

/** What placing layers needs of later folders; filled at the page's start. */
export const animationPorts: AnimationPorts = {
  fitTextItemBox: (_item, transform) => transform,
  surroundingsOfOpenTimeline: () => ({}),
}
