import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { scope, startStandInHost } from '../stand-in-fixture'
import { listClaudeModels, loadClaudeLibrary } from './claude/library'
import { claudeQueryOptions, readClaudeSettings } from './claude/query-options'
import { ClaudeSessionTable, conversationKey } from './claude/session-table'
import { withCopilotTimeout } from './copilot/calls'
import { discoverCopilot } from './copilot/discovery'

describe.each(['claude-code', 'copilot'] as const)('%s', (providerId) => {
  it('answers, and deletes nothing that the person declines', async () => {
    const studio = await startStandInHost(({ tool }) =>
      tool === 'request_agent_access' ? { status: 'denied' } : {},
    )
    const end = await studio.run(studio.request('delete', { providerId }))
    expect(end).toMatchObject({ status: 'completed', said: 'false' })
    expect((await studio.run(studio.request('hello', { providerId }))).said).toBe('hello')
  })
})

describe('Claude Code', () => {
  it('takes a conversation up again until it is forgotten', async () => {
    const studio = await startStandInHost()
    const configuration = join(studio.folder, 'claude')
    vi.stubEnv('CLAUDE_CONFIG_DIR', configuration)
    const ask = async () => (await studio.run(studio.request('resume', { providerId: 'claude-code' }))).said
    expect(await ask()).toBe('new')
    await studio.host.cancel()
    const id = '01234567-89ab-cdef-0123-456789abcdef'
    expect(await ask()).toBe(id)

    const kept = join(configuration, 'projects', 'film')
    mkdirSync(join(kept, id), { recursive: true })
    for (const name of [`${id}.jsonl`, 'other.jsonl']) writeFileSync(join(kept, name), '')
    expect(await studio.host.handle({ op: 'forget', conversationId: 'talk', scope })).toEqual({ ok: true })
    expect(readdirSync(kept)).toEqual(['other.jsonl'])
    expect(await ask()).toBe('new')
  })

  it('keeps the newest 200 sessions, and deletes only what is named by an id', async () => {
    const { folder } = await startStandInHost()
    const table = new ClaudeSessionTable(join(folder, 'data', 'sessions.json'))
    for (let index = 0; index <= 200; index++) table.set(`k${index}`, `${index}`)
    expect([table.get('k0'), table.get('k1'), table.get('k200')]).toEqual([undefined, '1', '200'])
    table.set(conversationKey('talk', scope, '/film'), '../film')
    mkdirSync(join(folder, 'projects', 'a'), { recursive: true })
    table.forget('talk', scope, '/film', folder)
    expect(existsSync(join(folder, 'film'))).toBe(true)
  })

  it('may edit in its own folder, and nowhere the editor writes', () => {
    const workspace = { cwd: '/film', writableRoots: ['/film/authoring'], readableRoots: ['/media'] }
    const request = { runId: 'r', providerId: 'claude-code', scope, prompt: 'p', history: [] } as const
    const options = (approvalMode: 'review' | 'full-access') =>
      claudeQueryOptions(
        { request: { ...request, history: [], approvalMode }, workspace, cwd: '/film', skillPack: '/pack' },
        ['edit'],
      )
    expect(options('review')).toMatchObject({
      skills: ['quobrix:edit'],
      allowedTools: [
        'Read(//pack/**)',
        'Edit(//film/authoring/**)',
        'Read(//media/**)',
        'WebFetch',
        'WebSearch',
      ],
      disallowedTools: expect.arrayContaining(['Edit(//film/project.json)', 'Edit(//film/conversations/**)']),
    })
    expect(options('review')).not.toHaveProperty('allowDangerouslySkipPermissions')
    expect(options('full-access')).toMatchObject({ allowedTools: ['Read(//pack/**)'], disallowedTools: [] })
  })

  it('carries over only what a run needs of the person’s settings', async () => {
    const { folder } = await startStandInHost()
    writeFileSync(join(folder, 'settings.json'), '{"model": "large", "hooks": {}}')
    writeFileSync(join(folder, '.claude.json'), '{"mcpServers": []}')
    const settings = readClaudeSettings({ CLAUDE_CONFIG_DIR: folder })
    expect(settings).toEqual({ settings: { model: 'large' }, mcpServers: {} })
  })

  it('lists its models', async () => {
    const { library, executable, folder } = await startStandInHost()
    const place = { executable, cwd: folder, env: {} }
    const models = await listClaudeModels(
      await loadClaudeLibrary(library),
      place,
      new AbortController().signal,
    )
    expect(models).toMatchObject([{ id: 'large', label: 'Large', reasoningEfforts: ['high'] }])
    await expect(loadClaudeLibrary(undefined)).rejects.toThrow(
      'The library that drives Claude Code is missing.',
    )
  })
})

describe('Copilot', () => {
  const { signal } = new AbortController()

  it('sets a model once for as long as it is chosen', async () => {
    const studio = await startStandInHost()
    const choose = (modelId?: string) =>
      studio.run(studio.request('hello', { providerId: 'copilot', reasoningEffort: 'high', modelId }))
    expect(await choose()).toMatchObject({ status: 'failed', message: /^Choose a Copilot model/ })
    for (const model of ['a', 'a', 'b']) await choose(model)
    const { seen } = await import(/* @vite-ignore */ studio.library)
    expect(seen).toEqual([
      ['a', 'high'],
      ['b', 'high'],
    ])
  })

  it.each([
    ['/somebody', { status: 'ready', version: '1.2', models: [{ id: 'a', reasoningEfforts: ['high'] }] }],
    ['/nobody', { status: 'sign-in', models: [] }],
  ])('is found for %s', async (home, found) => {
    const { folder, executable, library } = await startStandInHost()
    vi.stubEnv('HOME', home)
    const runtime = { executable, sdkPath: library }
    mkdirSync(join(folder, 'tmp'))
    expect(await discoverCopilot(executable, join(folder, 'copilot'), signal, runtime)).toMatchObject(found)
    expect(readdirSync(join(folder, 'tmp'))).toEqual([])
  })

  it('is given up when it does not answer', async () => {
    await expect(withCopilotTimeout(new Promise(() => {}), signal, 5)).rejects.toThrow(
      'did not answer in time',
    )
    const stopped = AbortSignal.abort(new Error('Stopped'))
    await expect(withCopilotTimeout(Promise.reject(new Error('x')), stopped)).rejects.toThrow('Stopped')
  })
})
