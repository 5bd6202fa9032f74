/*
 * Checks the parts of the Codex provider one by one, without a Codex process: reading lines,
 * listing models, the policy, finding the executable, answering requests, and turning notices and
 * items into messages. They get plain data and their results are compared; only the search for the
 * executable needs real files, in a temporary folder. The two tables on approval share one run and
 * differ in how the person's answer is faked.
 */
import { chmodSync, mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { describe, expect, it, onTestFinished } from 'vitest'
import { scope } from '../../stand-in-fixture'
import type { OperationPrompt } from '../contract'
import { fileChange } from '../native-tool'
import { listCodexModels } from './discovery'
import { codexExecutable } from './executable'
import { describeCodexItem } from './items'
import { JsonLineReader, type LineProblem } from './json-line-reader'
import { answerCodexRequest } from './requests'
import { checkCodexPolicy } from './settings'
import { readTurnMessage } from './turn-messages'

describe('reading lines', () => {
  // Feeds the chunks to a reader, ends it, and gives back all that it reported. Text becomes bytes
  // first, as a process would deliver it.
  const read = (chunks: readonly (string | Buffer)[], maxLine?: number) => {
    const messages: unknown[] = []
    const problems: LineProblem[] = []
    const reader = new JsonLineReader(
      (message) => messages.push(message),
      (problem) => problems.push(problem),
      maxLine,
    )
    for (const chunk of chunks) reader.push(Buffer.from(chunk))
    reader.end()
    return { messages, problems }
  }

  it('goes on after a line that is too long or no JSON', () => {
    // The limit is 10. The first line grows from 5 to 15 with the second chunk and is reported at
    // that length; its rest is skipped up to the line break, and "a" is read again. Then x is no
    // JSON, the empty line is no problem, and the digits with their quotes make 12.
    const chunks = ['"long', '-long-long', '-long"\n"a"\n', 'x\n\n"0123456789"\n"b"']
    expect(read(chunks, 10)).toEqual({
      messages: ['a', 'b'],
      problems: [
        { kind: 'oversized', length: 15 },
        { kind: 'malformed', length: 1 },
        { kind: 'oversized', length: 12 },
      ],
    })
  })

  it('keeps a letter together that comes in two parts', () => {
    const bytes = Buffer.from('"ä"\n')
    // The letter has two bytes in UTF-8, and the cut goes between them. Decoding each chunk by
    // itself would spoil it.
    expect(read([bytes.subarray(0, 2), bytes.subarray(2)]).messages).toEqual(['ä'])
  })
})

describe('the model list', () => {
  // Each request takes the next page, whatever it asks for.
  const list = (pages: object[]) => listCodexModels({ request: async () => pages.shift() })
  const model = {
    model: 'm',
    displayName: 'M',
    supportedReasoningEfforts: [{ reasoningEffort: 'high' }, { reasoningEffort: '?' }],
  }

  it('joins pages and leaves hidden models out', async () => {
    const hidden = { model: 'h', displayName: 'H', hidden: true }
    // The same model is on both pages: it is listed once, with the later label. The effort "?" is
    // left out, and so is the hidden model.
    const pages = [{ data: [model, hidden], nextCursor: 'a' }, { data: [{ ...model, displayName: 'M2' }] }]
    expect(await list(pages)).toMatchObject([{ id: 'm', label: 'M2', reasoningEfforts: ['high'] }])
  })

  // A cursor that comes twice would lead in a circle. Four pages that each name a further one fail
  // with the same message.
  it.each([[['a', 'a']], [['a', 'b', 'c', 'd']]])('fails with the cursors %j', async (cursors) => {
    const pages = cursors.map((nextCursor) => ({ data: [model], nextCursor }))
    await expect(list(pages)).rejects.toThrow('The model list could not be loaded completely.')
  })
})

it('is not used under a policy that keeps its tools from the editor', () => {
  expect(() => checkCodexPolicy({ config: { features: { apps: false } } })).toThrow(
    'prevent safe editor-tool routing',
  )
})

it('is found behind the launcher of its package', () => {
  // The temporary folder can itself lie behind a link, as on macOS. The expected path is compared
  // as text, so the links are resolved beforehand.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'quobrix-codex-')))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const write = (path: string, text: string) => {
    mkdirSync(dirname(join(folder, path)), { recursive: true })
    writeFileSync(join(folder, path), text)
    chmodSync(join(folder, path), 0o700)
  }
  write('codex/package.json', '{"name": "@openai/codex"}')
  write('codex/bin/codex.js', '')
  write('codex/vendor/aarch64-apple-darwin/bin/codex', '')
  // The command is a link to the launcher script, not to the program. The search has to follow it
  // into the package and pick the folder of the platform there: darwin with arm64 gives
  // aarch64-apple-darwin.
  symlinkSync(join(folder, 'codex/bin/codex.js'), join(folder, 'command'))
  const mac = { platform: 'darwin', arch: 'arm64' }
  expect(codexExecutable(join(folder, 'command'), mac)).toBe(
    join(folder, 'codex/vendor/aarch64-apple-darwin/bin/codex'),
  )
  const other = { platform: 'darwin', arch: 'ppc' }
  expect(() => codexExecutable(join(folder, 'command'), other)).toThrow('Unsupported Codex distribution')
})

describe('what Codex asks', () => {
  // A form without fields is a plain yes or no. The one below wants a text, which an approval
  // can't supply.
  const form = { mode: 'form', serverName: 'mail', message: 'Send it?', requestedSchema: { properties: {} } }
  const field = { ...form, requestedSchema: { properties: { name: { type: 'string' } } } }
  const permissions = { network: { enabled: true } }
  const declined = { action: 'decline', content: null, _meta: null }

  const run = {
    request: { runId: 'r', providerId: 'codex' as const, scope, prompt: 'p', history: [] },
    cwd: '/film',
    workspace: { cwd: '/film', writableRoots: ['/film/authoring'], readableRoots: [] },
    signal: new AbortController().signal,
    // None of these answers may go through an editor tool: a call would reject and fail the test.
    invoke: () => Promise.reject(new Error('Not asked for')),
  }

  // Refused permissions are answered with an empty set, not with an error. The form with a field
  // is declined even though the person allows it. The last method is unknown and gives undefined,
  // which the client turns into a rejection.
  it.each([
    ['item/permissions/requestApproval', { permissions }, true, { permissions, scope: 'turn' }],
    ['item/permissions/requestApproval', { permissions }, false, { permissions: {}, scope: 'turn' }],
    ['item/commandExecution/requestApproval', { command: 'ls' }, false, { decision: 'decline' }],
    ['mcpServer/elicitation/request', form, true, { ...declined, action: 'accept' }],
    ['mcpServer/elicitation/request', form, false, declined],
    ['mcpServer/elicitation/request', field, true, declined],
    ['attestation/generate', {}, true, undefined],
  ])('%s %j gets the person’s %s', async (method, params, isAllowed, answer) => {
    // Says yes only to a prompt marked as required, so a request that lost the mark would fail the
    // rows that expect approval.
    const approveNative = async ({ required }: OperationPrompt) => required === true && isAllowed
    expect(await answerCodexRequest({ ...run, approveNative }, 1, method, params, new Map())).toEqual(answer)
  })

  // The last column holds the questions that the person gets; an empty one means accepted without
  // asking. A plain ls passes even inside a bash call, but not from a folder outside the project.
  // Changed files pass if all of them lie in authoring: "both" also has project.json, and of
  // "unknown" no files are known.
  it.each([
    ['item/commandExecution/requestApproval', { command: "/bin/bash -c 'ls media'" }, []],
    ['item/commandExecution/requestApproval', { command: 'ls', cwd: '/other' }, ['Run this command?']],
    ['item/commandExecution/requestApproval', { command: 'npm test' }, ['Run this command?']],
    ['item/fileChange/requestApproval', { itemId: 'own' }, []],
    ['item/fileChange/requestApproval', { itemId: 'both' }, ['Allow these file changes?']],
    ['item/fileChange/requestApproval', { itemId: 'unknown' }, ['Allow these file changes?']],
  ])('without its sandbox %s %j needs %j', async (method, params, questions) => {
    const asked: string[] = []
    // push returns the new length, which is at least 1, so this notes the question and allows it
    // in one go.
    const approveNative = async ({ summary }: OperationPrompt) => asked.push(summary) > 0
    const own = fileChange('authoring/a.svg', 'create', [])
    const files = new Map([
      ['own', [own]],
      ['both', [own, fileChange('project.json', 'edit', [])]],
    ])
    // The last argument is what the client passes as asksAlways.
    expect(await answerCodexRequest({ ...run, approveNative }, 1, method, params, files, true)).toEqual({
      decision: 'accept',
    })
    expect(asked).toEqual(questions)
  })
})

describe('the end of a turn', () => {
  // Two lost connections that differ only in the status: none at all, or a 401 that refuses the
  // sign-in.
  const lost = { responseStreamDisconnected: { httpStatusCode: null } }
  const refused = { responseStreamDisconnected: { httpStatusCode: 401 } }
  const retry = (codexErrorInfo: unknown) => ({
    error: { message: 'Reconnecting... 1/5', codexErrorInfo },
    willRetry: true,
  })
  const end = (status: string, error: object | null = null) => ({ turn: { id: 't', status, error } })

  // An interrupted turn ends with an error too; only a completed one has none. The last row ends
  // the turn although Codex says that it will try again, because a refused sign-in won't get
  // better.
  it.each([
    ['turn/completed', end('completed'), undefined],
    ['turn/completed', end('interrupted'), /^Codex ended this request early/],
    [
      'turn/completed',
      end('failed', { message: 'Too long', codexErrorInfo: 'contextWindowExceeded' }),
      /^Too long$/,
    ],
    [
      'turn/completed',
      end('failed', { message: '?', codexErrorInfo: lost }),
      /Check the internet connection/,
    ],
    ['error', retry(refused), /refused the sign-in/],
  ])('%s %j', (method, params, failure) => {
    const message = readTurnMessage(method, params, '/film')
    // Without an expected failure the message must have no error at all, which toEqual checks
    // below.
    const error = failure && expect.objectContaining({ message: expect.stringMatching(failure) })
    expect(message).toEqual({ type: 'end', ...(error && { error }) })
  })

  it('has not come while Codex tries again', () => {
    // The same notice without a status is shown as an activity, and the turn stays open.
    expect(readTurnMessage('error', retry(lost), '/film')).toMatchObject({ activity: 'retrying' })
  })
})

it('reports changed files with their lines', () => {
  // The three header lines count neither as added nor as removed and are missing from the reported
  // diff: what is left has two lines with a plus and one with a minus.
  const diff = '--- a\n+++ b\n@@ -1 +1,2 @@\n-old\n+new\n+more\n same'
  // For an added or deleted file the diff is its bare content, so "- one" is a line of text and
  // not a removal. A moved file is reported as two, deleted at the old path and created at the new
  // one. The entry without a path is left out, and so four usable changes give five files.
  const changes = [
    { path: '/film/authoring/a.html', kind: { type: 'update' }, diff },
    { path: '/film/authoring/b.md', kind: { type: 'add' }, diff: '- one\n- two\n' },
    { path: '/film/authoring/c', kind: { type: 'delete' }, diff: 'gone' },
    { path: '/film/authoring/d', kind: { type: 'update', move_path: '/film/e' }, diff: '' },
    { diff },
  ]
  // A declined change is shown as failed. The message names each change by its old path, so "e" is
  // only among the files.
  expect(
    describeCodexItem({ id: 'f', type: 'fileChange', changes, status: 'declined' }, false, '/film'),
  ).toMatchObject({
    title: 'File changes',
    message: 'authoring/a.html, authoring/b.md, authoring/c, authoring/d',
    status: 'failed',
    files: [
      { path: 'authoring/a.html', kind: 'edit', added: 2, removed: 1, diff: '-old\n+new\n+more\n same' },
      { path: 'authoring/b.md', kind: 'create', added: 2, removed: 0, diff: '+- one\n+- two' },
      { path: 'authoring/c', kind: 'delete', added: 0, removed: 1, diff: '-gone' },
      { path: 'authoring/d', kind: 'delete' },
      { path: 'e', kind: 'create' },
    ],
  })
})
