/*
 * Runs one report for each kind of outcome through the real translations and compares the text and
 * the remedy; the tone is not checked.
 */
import { expect, test } from 'vitest'
import { translate } from '@/base/translate'
import type { ShaderReport } from '@/gpu/records'
import { shaderStatusText } from './shader-status-text'

/**
 * Has a line above 0, so it is quoted with its position; the row that sets the line to 0 falls
 * back to the message.
 */
const issue = { severity: 'error', line: 3, column: 7, message: 'unknown name' } as const

test.each<[string, Partial<ShaderReport>, string | null, string?]>([
  ['ready and light', { state: 'ready' }, null],
  [
    'ready but heavy',
    { state: 'ready', warnings: ['heavy'], predictedMs: 31.6 },
    'Heavy: about 32 ms a frame',
  ],
  [
    'at fault in a line',
    { state: 'error', issues: [issue] as never, message: 'no' },
    'Line 3, column 7: unknown name',
  ],
  ['at fault elsewhere', { state: 'error', issues: [{ ...issue, line: 0 }] as never, message: 'no' }, 'no'],
  ['without a word', { state: 'too_slow' }, 'This shader cannot draw.'],
  ['in quarantine', { state: 'quarantined', message: 'slow' }, 'slow', 'runAnyway'],
  ['switched off', { state: 'disabled', message: 'off' }, 'off', 'turnBackOn'],
])('a shader %s', (_, report, text, remedy) => {
  // Fills in the fields a row leaves out; the row comes last so that its state wins over 'ready'.
  const told = shaderStatusText(
    { warnings: [], issues: [], probe: [], name: '', shaderId: '', hash: '', state: 'ready', ...report },
    translate,
  )
  // No status at all gives null for the text and undefined for the remedy, the same as a row
  // without a fourth entry.
  expect([told?.text ?? null, told?.remedy]).toEqual([text, remedy])
})
