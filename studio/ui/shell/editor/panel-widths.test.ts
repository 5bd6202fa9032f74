/*
 * Runs `solvePanelWidths` over a table of windows and settings, each row changing some fields of a
 * layout with everything open. The expected triple is the assistant's mode, its width and the side
 * panel's width, all in px. A second test looks at the limits for dragging the handles.
 */
import { expect, test } from 'vitest'
import { type PanelLayoutInput, solvePanelWidths } from './panel-widths'

const EVERYTHING_OPEN: PanelLayoutInput = {
  viewportWidth: 1440,
  assistant: { available: true, open: true, width: null },
  panel: { open: true, width: null },
  focus: false,
  leftSideHidden: false,
}

// The rows near a limit follow from 464 for the picture and 42 for the rail. At 1066 that leaves
// 560, 8 less than the usual 280 + 288, so the panel gives up 8. At 1050 it leaves 544; less the
// panel's least 272 that is 272, too little for a column of 280.
test.each<[string, Partial<PanelLayoutInput>, [mode: string | null, assistant: number, panel: number]]>([
  ['with room enough both have their usual width', {}, ['column', 280, 288]],
  ['the side panel shrinks first', { viewportWidth: 1066 }, ['column', 280, 280]],
  ['a panel beside which no column fits leaves a strip', { viewportWidth: 1050 }, ['strip', 48, 288]],
  ['without room for the strip there is none', { viewportWidth: 820 }, [null, 0, 288]],
  [
    'a closed assistant is a strip',
    { assistant: { available: true, open: false, width: 400 } },
    ['strip', 48, 288],
  ],
  [
    'without agents there is no assistant',
    { assistant: { available: false, open: true, width: null } },
    [null, 0, 288],
  ],
  [
    'a stored width below the least counts as that',
    { panel: { open: true, width: 200 } },
    ['column', 280, 272],
  ],
  [
    'a stored width above the most counts as that',
    { viewportWidth: 3000, panel: { open: true, width: 900 } },
    ['column', 280, 520],
  ],
  ['focus hides all of them', { focus: true }, [null, 0, 0]],
  ['a hidden left side leaves the assistant', { leftSideHidden: true }, ['column', 280, 0]],
])('%s', (_case, change, expected) => {
  const { assistant, panel, rail } = solvePanelWidths({ ...EVERYTHING_OPEN, ...change })
  expect([assistant.mode, assistant.width, panel.width]).toEqual(expected)
  // Holds because no row closes the panel: with a closed panel the rail would stay while the
  // panel's width is 0.
  expect(rail).toBe(panel.width > 0)
})

test('the handles offer what the other column leaves', () => {
  const { assistant, panel } = solvePanelWidths({ ...EVERYTHING_OPEN, viewportWidth: 1306 })
  // Less the picture's 464 and the rail's 42.
  expect(assistant.maxWidth).toBe(800 - 288)
  expect(panel.maxWidth).toBe(520)
  // Nothing is left at 400, yet the limits stop at the least widths instead of turning negative.
  const narrow = solvePanelWidths({ ...EVERYTHING_OPEN, viewportWidth: 400 })
  expect([narrow.assistant.maxWidth, narrow.panel.maxWidth]).toEqual([280, 272])
  expect(narrow.rail).toBe(true)
})
