/** Groups of controls that move into the overflow menu when the strip is narrow. */
export type ToolbarGroup = 'tool' | 'snap' | 'split' | 'zoom' | 'keyframes' | 'minimize'

/** What the side columns keep free beside the centre. */
const STRIP_PADDING_PX = 32

/** Pixels that the right column needs to show each group, with those that fold later. */
const SHOWN_FROM_PX: readonly [ToolbarGroup, number][] = [
  ['zoom', 455],
  ['keyframes', 265],
  ['split', 215],
  ['snap', 190],
  ['minimize', 140],
  ['tool', 115],
]

/** The room beside the centre column, on either side. */
export function toolbarSideWidth(stripWidth: number, centerWidth: number): number {
  return Math.max(0, (stripWidth - centerWidth - STRIP_PADDING_PX) / 2)
}

/** The groups that fold at that width; 0 is a strip that has not been measured yet. */
export function foldedGroups(sideWidth: number): ReadonlySet<ToolbarGroup> {
  return new Set(SHOWN_FROM_PX.filter(([, width]) => sideWidth < width).map(([group]) => group))
}
