import { expect, it } from 'vitest'
import {
  approveProviderOperation,
  describeProviderOperation,
  type ProviderOperation,
} from './provider-approvals'
import { scope } from './stand-in-fixture'

const cwd = '/disk/film'
const workspace = { cwd, writableRoots: [`${cwd}/authoring`], readableRoots: ['/disk/media'] }
const run = (approvalMode: 'review' | 'auto-edit' | 'full-access') => ({
  ...{ cwd, workspace, signal: new AbortController().signal },
  request: { runId: 'r', providerId: 'copilot' as const, scope, prompt: 'p', history: [], approvalMode },
})

it.each<[ProviderOperation, boolean, boolean]>([
  [{ kind: 'read', path: 'project.json' }, true, true],
  [{ kind: 'read', path: '/disk/media/a.mp4' }, true, true],
  [{ kind: 'read', path: '../other/project.json' }, false, true],
  [{ kind: 'write', fileName: 'authoring/a.html' }, true, true],
  [{ kind: 'write', fileName: 'project.json' }, false, true],
  [{ kind: 'write', fileName: 'project.json', managedApprovalRequired: true }, false, false],
  [{ kind: 'shell', fullCommandText: 'ls' }, true, true],
  [{ kind: 'shell', fullCommandText: 'ls', requestSandboxBypass: true }, false, false],
  [{ kind: 'shell', fullCommandText: 'rm -rf .' }, false, true],
  [{ kind: 'shell' }, false, true],
  [{ kind: 'url', url: 'https://example.org' }, true, true],
  [{ kind: 'custom-tool', toolName: 'quobrix-search' }, true, true],
  [{ kind: 'custom-tool', toolName: 'other' }, false, true],
  [{ kind: 'memory' }, false, true],
])('%j happens unasked: %s, with full access: %s', async (operation, usually, withAccess) => {
  expect(await approveProviderOperation(operation, run('auto-edit'))).toBe(usually)
  expect(await approveProviderOperation(operation, run('full-access'))).toBe(withAccess)
})

it('tells the person what is asked, in paths of the project', () => {
  const operation = { kind: 'write', fileName: `${cwd}/project.json`, managedApprovalRequired: true }
  expect(describeProviderOperation(operation, cwd, [])).toEqual({
    ...{ summary: 'Change project.json?', details: ['project.json'], risk: 'routine', required: true },
  })
  const command = { kind: 'shell', fullCommandText: `rm -rf ${cwd} ${cwd}-two` }
  expect(describeProviderOperation(command, cwd, [])).toMatchObject({
    ...{ command: 'rm -rf . /disk/film-two', risk: 'destructive', programs: ['rm'], reason: 'Deletes files' },
  })
  expect(describeProviderOperation({ kind: 'memory' }, cwd, []).summary).toBe(
    'Allow this agent memory operation?',
  )
})
