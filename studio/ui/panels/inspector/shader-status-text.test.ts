import { expect, test } from 'vitest'
import { translate } from '@/base/translate'
import type { ShaderReport } from '@/gpu/records'
import { shaderStatusText } from './shader-status-text'

const issue = { severity: 'error', line: 3, column: 7, message: 'unknown name' } as const

test.each<[string, Partial<ShaderReport>, string | null, string?]>([
  ['ready and light', { state: 'ready' }, null],
  ['ready but heavy', { state: 'ready', warnings: ['heavy'], predictedMs: 31.6 }, '32'],
  ['at fault in a line', { state: 'error', issues: [issue] as never, message: 'no' }, '3:7 unknown name'],
  ['at fault elsewhere', { state: 'error', issues: [{ ...issue, line: 0 }] as never, message: 'no' }, 'no'],
  ['without a word', { state: 'too_slow' }, 'effects.shader.cannotDraw'],
  ['in quarantine', { state: 'quarantined', message: 'slow' }, 'slow', 'runAnyway'],
  ['switched off', { state: 'disabled', message: 'off' }, 'off', 'turnBackOn'],
])('a shader %s', (_, report, text, remedy) => {
  const texts: Record<string, string> = {
    'effects.shader.heavy': '{{ms}}',
    'effects.shader.errorAt': '{{line}}:{{column}} {{message}}',
  }
  const told = shaderStatusText(
    { warnings: [], issues: [], probe: [], name: '', shaderId: '', hash: '', state: 'ready', ...report },
    (key, options) => translate(key, { ...options, defaultValue: texts[key] }),
  )
  expect([told?.text ?? null, told?.remedy]).toEqual([text, remedy])
})
