/*
 * Checks how the entries of a turn become rows: which neighbours are merged into one count, and
 * what a row still tells after its tool entry has gone through the form in which conversations are
 * kept.
 */
import type { ToolName } from '@quobrix/agent-core/tools/names'
import { expect, it } from 'vitest'
import { keepEntry } from '../history/saved-conversations'
import type { StepStatus, ToolEntry } from '../records'
import { stepLines } from './step-lines'

/**
 * Fills in only a part of a tool entry, hence the cast. The tool's name doubles as title, so two
 * steps with the same tool get the same text and could merge.
 */
function step(id: string, tool: ToolName, status: StepStatus, undoToken?: string): ToolEntry {
  const receipt = { undoToken, changedItemIds: [] }
  return {
    id,
    kind: 'tool',
    title: tool,
    summary: '',
    status,
    call: { tool },
    receipt,
  } as unknown as ToolEntry
}

it('counts equal steps together, but no edits and no failures with successes', () => {
  const lines = stepLines([
    { id: 'm', kind: 'message', role: 'user', text: 'Cut it' },
    { id: 't', kind: 'runtime', stage: 'execution', status: 'completed', title: 'Thought', message: 'Hm' },
    step('a', 'list_clips', 'success'),
    step('b', 'list_clips', 'no-op'),
    step('c', 'list_clips', 'error'),
    step('d', 'edit_timeline', 'success', 'd'),
    step('e', 'edit_timeline', 'success', 'e'),
  ])
  // The message gives no row. Step b joins a, which makes 2 under a's id; c has the same text but
  // failed; d and e carry undo tokens, so each keeps its own row.
  expect(lines.map(({ id, category, count, failed }) => [id, category, count, failed])).toEqual([
    ['t', 'thought', 1, false],
    ['a', 'read', 2, false],
    ['c', 'read', 1, true],
    ['d', 'edit', 1, false],
    ['e', 'edit', 1, false],
  ])
  // The merged row has the status of b, its last entry.
  expect(lines[1]?.status).toBe('no-op')
})

it('still tells of a kept conversation what was taken back, and why a step failed', () => {
  const entries = [
    { ...step('a', 'edit_timeline', 'success', 'a'), undone: true },
    { ...step('b', 'reorder_clips', 'invalid'), summary: 'Another clip is in the way.' },
  ]
  expect(stepLines(entries.map(keepEntry))).toMatchObject([
    { undone: true },
    { undone: false, reason: 'Another clip is in the way.' },
  ])
})
