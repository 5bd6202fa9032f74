/*
 * Checks the rules by which a request passes without a card. The first test runs a table of
 * requests through the three modes with nothing allowed beforehand; the second stays in review
 * mode, where a request for access or a paid step can pass only through what the person allowed.
 */
import { expect, it } from 'vitest'
import type { ApprovalRequest } from '@/executor/records'
import { approvesItself } from './approval-rules'

const access = (args: object) =>
  ({ kind: 'agent', call: { tool: 'request_agent_access', args } }) as Partial<ApprovalRequest>
/**
 * Uses organize_assets because plan operations count as a plan only under that tool.
 */
const edit = (...types: string[]) => {
  const args: object = { operations: types.map((type) => ({ type })) }
  return { kind: 'edit', call: { tool: 'organize_assets', args } } as Partial<ApprovalRequest>
}
const deletion = access({ risk: 'destructive', programs: ['rm'] })

// The three booleans stand for review, auto-edit and full-access. A price of NaN is neither
// undefined nor 0 and fails the test credits > 0, so an unknown price asks in every mode.
it.each<[string, Partial<ApprovalRequest>, review: boolean, auto: boolean, full: boolean]>([
  ['an edit', edit('create_folder'), false, true, true],
  ['a plan', edit('propose_plan', 'revise_script'), true, true, true],
  ['a plan with an edit', edit('propose_plan', 'create_folder'), false, true, true],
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
  ['a command that nobody knows', access({ programs: ['npm'] }), false, false, true],
  ['a deletion', deletion, false, false, true],
])('knows in which modes %s needs no card', (_, fields, ...expected) => {
  // The default call is an ordinary edit; fields with a call of their own replace it.
  const request = { call: { tool: 'edit_timeline', args: {} }, ...fields } as ApprovalRequest
  const nothingAllowed = { allowance: null, allowedPrograms: [] }
  const modes = (['review', 'auto-edit', 'full-access'] as const).map((mode) =>
    approvesItself(request, mode, nothingAllowed),
  )
  expect(modes).toEqual(expected)
})

it('keeps to what the person allowed for the chat', () => {
  // With an allowance of 10, a price of 10 passes and 11 does not.
  const allowed = { allowance: 10, allowedPrograms: ['git', 'rm', 'npm'] }
  const passes = (request: Partial<ApprovalRequest>) =>
    approvesItself(request as ApprovalRequest, 'review', allowed)
  // Each name is allowed, yet twelve reach the limit of a list, which may then be incomplete.
  // Eleven would pass.
  const many = Array.from({ length: 12 }, () => 'npm')
  const cases: [Partial<ApprovalRequest>, boolean][] = [
    [{ kind: 'service', credits: 10 }, true],
    [{ kind: 'service', credits: 11 }, false],
    [access({ programs: ['npm', 'git'] }), true],
    [access({ programs: ['npm', 'curl'] }), false],
    [access({ programs: many }), false],
    [access({ risk: 'destructive', programs: ['git'], command: 'git push --force' }), false],
    [{ ...access({ programs: ['npm'] }), requiresExplicitApproval: true }, false],
  ]
  expect(cases.map(([request]) => passes(request))).toEqual(cases.map(([, isPassed]) => isPassed))
})
