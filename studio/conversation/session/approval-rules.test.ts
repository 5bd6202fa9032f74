import { expect, it } from 'vitest'
import type { ApprovalRequest } from '@/executor/records'
import { approvesItself } from './approval-rules'

const access = (args: object) =>
  ({ kind: 'agent', call: { tool: 'request_agent_access', args } }) as Partial<ApprovalRequest>
const deletion = access({ risk: 'destructive', programs: ['rm'] })

it.each<[string, Partial<ApprovalRequest>, review: boolean, auto: boolean, full: boolean]>([
  ['an edit', { kind: 'edit' }, false, true, true],
  ['an import', { kind: 'asset' }, false, true, true],
  [
    'a file that would be replaced',
    { kind: 'delivery', requiresExplicitApproval: true },
    false,
    false,
    false,
  ],
  ['a paid step', { kind: 'service', credits: 5 }, false, false, false],
  ['a step without a known price', { kind: 'service', credits: Number.NaN }, false, false, false],
  ['an upload', { kind: 'service' }, false, false, true],
  ['a routine command', access({ risk: 'routine', programs: ['ls'] }), false, true, true],
  ['a deletion', deletion, false, false, true],
])('knows in which modes %s needs no card', (_, fields, ...expected) => {
  const request = { call: { tool: 'edit_timeline' }, ...fields } as ApprovalRequest
  const nothingAllowed = { allowance: null, allowedPrograms: [] }
  const modes = (['review', 'auto-edit', 'full-access'] as const).map((mode) =>
    approvesItself(request, mode, nothingAllowed),
  )
  expect(modes).toEqual(expected)
})

it('keeps to what the person allowed for the chat', () => {
  const allowed = { allowance: 10, allowedPrograms: ['rm'] }
  const paid = (credits: number) =>
    approvesItself({ kind: 'service', credits } as ApprovalRequest, 'review', allowed)
  expect([paid(10), paid(11)]).toEqual([true, false])
  expect(approvesItself(deletion as ApprovalRequest, 'review', allowed)).toBe(true)
  const both = access({ risk: 'destructive', programs: ['rm', 'curl'] }) as ApprovalRequest
  expect(approvesItself(both, 'auto-edit', allowed)).toBe(false)
})
