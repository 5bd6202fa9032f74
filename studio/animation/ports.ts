import type { ItemKeyframes, ItemTransform, TextItem } from '@/document/records'
import type { FittedCanvas } from './records'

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
}

/** What placing layers needs of text; filled at the page's start. */
export const animationPorts: AnimationPorts = { fitTextItemBox: (_item, transform) => transform }
