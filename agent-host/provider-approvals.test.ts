/*
 * Pins down which operations of a coding agent go ahead unasked and what the person reads when
 * they don't. The table sends each operation through `approveProviderOperation` twice, with only
 * the approval mode changed. A separate test covers projects among the temporary files, where the
 * folders that may be deleted from are fewer. The last one checks the texts of the question, above
 * all how paths are shortened.
 */
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import {
  approveProviderOperation,
  describeProviderOperation,
  type ProviderOperation,
} from './provider-approvals'
import { scope } from './stand-in-fixture'

const cwd = '/disk/film'
/**
 * The three folders differ in rights: all of `cwd` may be read, only `authoring` may be written,
 * and the media may only be read.
 */
const workspace = { cwd, writableRoots: [`${cwd}/authoring`], readableRoots: ['/disk/media'] }
/**
 * The signal is never aborted; an aborted one would refuse everything, whatever the mode.
 */
const run = (approvalMode: 'review' | 'auto-edit' | 'full-access') => ({
  cwd,
  workspace,
  signal: new AbortController().signal,
  request: { runId: 'r', providerId: 'copilot' as const, scope, prompt: 'p', history: [], approvalMode },
})

// The first flag is for `auto-edit`, the second for `full-access`. Only rows with
// `managedApprovalRequired` or `requestSandboxBypass` are false twice, since those are checked
// before the mode. Relative paths count from `cwd`: `../other/project.json` means
// `/disk/other/project.json`, outside the readable folders. `npm install` shows what `isContained`
// changes: outside a sandbox a command must be plainly harmless, inside one it must only not be
// destructive. An address must be a public link, so local names, private networks and
// `https//example.org`, which lacks its colon, are refused.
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
  [{ kind: 'shell', fullCommandText: 'npm install' }, false, true],
  [{ kind: 'shell', fullCommandText: 'cat /disk/other/notes.txt' }, false, true],
  [{ kind: 'shell', fullCommandText: 'cat /disk/media/notes.txt' }, true, true],
  [{ kind: 'shell' }, false, true],
  [{ kind: 'shell', fullCommandText: 'npm install', isContained: true }, true, true],
  [{ kind: 'shell', fullCommandText: 'rm -rf "$folder"', isContained: true }, true, true],
  [{ kind: 'shell', fullCommandText: 'cat "unclosed', isContained: true }, true, true],
  [{ kind: 'shell', fullCommandText: 'node -e "fs.rmSync(1)"; mv media ..', isContained: true }, false, true],
  [{ kind: 'shell', fullCommandText: 'cd media; quobrix clip list', isContained: true }, true, true],
  [{ kind: 'shell', fullCommandText: 'quobrix engine look a.json', isContained: true }, false, true],
  [{ kind: 'host', url: 'example.org' }, false, true],
  [{ kind: 'url', url: 'https://example.org' }, true, true],
  [{ kind: 'url', url: 'https://[2606:4700::1111]/' }, true, true],
  [{ kind: 'url', url: 'file:///etc/passwd' }, false, true],
  [{ kind: 'url', url: 'http://localhost:8080/' }, false, true],
  [{ kind: 'url', url: 'http://2130706433/' }, false, true],
  [{ kind: 'url', url: 'http://192.168.1.1/' }, false, true],
  [{ kind: 'url', url: 'http://[::ffff:10.0.0.1]/' }, false, true],
  [{ kind: 'url', url: 'http://printer.local./' }, false, true],
  [{ kind: 'url', url: 'https//example.org' }, false, true],
  [{ kind: 'custom-tool', toolName: 'quobrix-search' }, true, true],
  [{ kind: 'custom-tool', toolName: 'quobrix-helper' }, false, true],
  [{ kind: 'custom-tool', toolName: 'other' }, false, true],
  [{ kind: 'memory' }, false, true],
])('%j happens unasked: %s, with full access: %s', async (operation, usually, withAccess) => {
  expect(await approveProviderOperation(operation, run('auto-edit'))).toBe(usually)
  expect(await approveProviderOperation(operation, run('full-access'))).toBe(withAccess)
})

it('asks before it deletes what is not its own, also where the project lies among temporary files', async () => {
  const project = join(tmpdir(), 'film')
  const folders = { cwd: project, writableRoots: [join(project, 'authoring')], readableRoots: [] }
  // Both must change: `cwd` decides whether the project counts as temporary, and `workspace` which
  // folders remain safe.
  const inTemporary = { ...run('auto-edit'), cwd: project, workspace: folders }
  const command = { kind: 'shell', fullCommandText: `rm -rf ${tmpdir()}/footage`, isContained: true }
  // This project lies in `/disk/film`, so the temporary folder is added to the safe ones.
  expect(await approveProviderOperation(command, run('auto-edit'))).toBe(true)
  // Here only `authoring` is safe, and `footage` beside the project may be the person's.
  expect(await approveProviderOperation(command, inTemporary)).toBe(false)
})

it('tells the person what is asked, in paths of the project', () => {
  // A managed approval sets `required` as well as `managed`.
  const operation = { kind: 'write', fileName: `${cwd}/project.json`, managedApprovalRequired: true }
  expect(describeProviderOperation(operation, cwd, [])).toEqual({
    summary: 'Change project.json?',
    details: ['project.json'],
    required: true,
    managed: true,
  })
  // The second path only begins like the project's folder; the `-` after it shows that it is
  // another one, so it stays whole.
  const command = { kind: 'shell', fullCommandText: `rm -rf ${cwd} ${cwd}-two` }
  expect(describeProviderOperation(command, cwd, [])).toMatchObject({
    command: 'rm -rf . /disk/film-two',
    risk: 'destructive',
    programs: ['rm'],
    reason: 'Deletes files',
  })
  // Three cases: a path inside loses the folder, one that continues `/copy` is left alone because
  // of the letter before it, and the folder with its slash becomes `./`.
  const whole = { kind: 'shell', fullCommandText: `cp ${cwd}/a /copy${cwd}/a; rm -rf ${cwd}/` }
  expect(describeProviderOperation(whole, cwd, []).command).toBe('cp a /copy/disk/film/a; rm -rf ./')
  // Neither destructive nor known to be harmless, so the card must claim no risk, and it names no
  // programs that a standing answer could cover. `required` comes from the sandbox bypass.
  const unknown = { kind: 'shell', fullCommandText: 'npm install | tail -3', requestSandboxBypass: true }
  const prompt = describeProviderOperation(unknown, cwd, [])
  expect(prompt).toMatchObject({ required: true })
  expect(prompt).not.toHaveProperty('risk')
  expect(prompt).not.toHaveProperty('programs')
  // Reading outside the project is not routine, yet `cat` is named, so a standing answer can cover
  // it.
  const reading = { kind: 'shell', fullCommandText: 'cat /disk/other/notes.txt' }
  expect(describeProviderOperation(reading, cwd, [])).toMatchObject({ programs: ['cat'] })
  expect(describeProviderOperation({ kind: 'memory' }, cwd, []).summary).toBe(
    'Allow this agent memory operation?',
  )
  // The pattern takes only whole repeats of the word, so a path of 500 characters must not be cut
  // within one or end in dots.
  const long = { kind: 'read', path: 'notes'.repeat(100) }
  expect(describeProviderOperation(long, cwd, []).summary).toMatch(/^Read (notes)+\?$/)
})
