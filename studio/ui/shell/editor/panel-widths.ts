/**
 * Divides the window's width between picture, rail, side panel and assistant, in px and without
 * any state of its own. The rail and the picture's share come off first; what remains decides
 * whether the assistant is a column, a strip or absent. Then the side panel gives way down to its
 * least width, and after it the assistant. In a very narrow window the least widths win, so the
 * sum can exceed the window.
 */
export interface PanelLayoutInput {
  /** px, as all widths. */
  viewportWidth: number
  /**
   * A `width` of null means the standard one; any other number is clamped before use.
   */
  assistant: { available: boolean; open: boolean; width: number | null }
  panel: { open: boolean; width: number | null }
  /** Neither rail nor side columns. */
  focus: boolean
  leftSideHidden: boolean
}

export interface PanelLayout {
  assistant: { mode: 'column' | 'strip' | null; width: number; minWidth: number; maxWidth: number }
  panel: { visible: boolean; width: number; minWidth: number; maxWidth: number }
  rail: boolean
}

export const RAIL_WIDTH = 42
const STRIP_WIDTH = 48
/** Kept for the picture before the columns beside it get any room. */
const CENTRE_WIDTH = 464
const ASSISTANT = { standard: 280, min: 280, max: 640 }
const PANEL = { standard: 288, min: 272, max: 520 }

/** Shares the width of the window between the rail, the side panel and the assistant. */
export function solvePanelWidths(input: PanelLayoutInput): PanelLayout {
  const { viewportWidth, assistant, panel, focus, leftSideHidden } = input
  const rail = !focus && !leftSideHidden
  const visible = rail && panel.open
  const space = Math.max(0, viewportWidth - CENTRE_WIDTH - (rail ? RAIL_WIDTH : 0))
  // The panel is counted at its least width here, not its wanted one, as it can still shrink. So
  // whenever a column is chosen, both fit at their least widths.
  const mode =
    assistant.available && !focus ? assistantMode(assistant.open, space - (visible ? PANEL.min : 0)) : null

  const wanted = {
    assistant: mode === 'column' ? clampWidth(assistant.width ?? ASSISTANT.standard, ASSISTANT) : 0,
    panel: visible ? clampWidth(panel.width ?? PANEL.standard, PANEL) : 0,
  }
  const room = space - (mode === 'strip' ? STRIP_WIDTH : 0)
  // The order matters: the panel yields first, and the assistant then covers only what is still
  // missing. With 794 of space, an assistant of 640 and a panel of 288 are 134 too wide; the panel
  // goes to 272, then the assistant to 522.
  const panelWidth = shrink(wanted.panel, PANEL.min, wanted.assistant + wanted.panel - room)
  const columnWidth = shrink(wanted.assistant, ASSISTANT.min, wanted.assistant + panelWidth - room)
  const assistantWidth = mode === 'strip' ? STRIP_WIDTH : columnWidth
  return {
    assistant: {
      mode,
      width: assistantWidth,
      minWidth: ASSISTANT.min,
      maxWidth: clampWidth(space - panelWidth, ASSISTANT),
    },
    panel: {
      visible,
      width: panelWidth,
      minWidth: PANEL.min,
      maxWidth: clampWidth(space - assistantWidth, PANEL),
    },
    rail,
  }
}

function assistantMode(isOpen: boolean, room: number): PanelLayout['assistant']['mode'] {
  if (isOpen && room >= ASSISTANT.min) return 'column'
  return room >= STRIP_WIDTH ? 'strip' : null
}

/** A column that is not there stays at 0. */
function shrink(width: number, min: number, excess: number): number {
  // Without the check for a width above 0, `Math.max` would raise an absent column to its least
  // width.
  return excess > 0 && width > 0 ? Math.max(min, width - excess) : width
}

export function clampWidth(width: number, { min, max }: { min: number; max: number }): number {
  return Math.max(min, Math.min(max, width))
}
