import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterEach, expect, it, vi } from 'vitest'
import { makeFolder } from '@/headless/lib/workspace-fixture'
import { Toolbelt, type ToolbeltOptions } from './toolbelt'
import { runToolbeltCommand } from './toolbelt-command'
import { type PinnedTool, TOOLS, type ToolRelease } from './tools'

afterEach(() => {
  vi.unstubAllEnvs()
})

const PROGRAM = '#!/bin/sh\necho "cutter 1.2.0 (test)"\n'

function cutter(release: Partial<ToolRelease> = {}, fields: Partial<PinnedTool> = {}): PinnedTool {
  const published = gzipSync(PROGRAM)
  return {
    id: 'cutter',
    purpose: 'cuts',
    version: '1.2.0',
    licence: 'MIT',
    source: 'https://a.example',
    delivery: 'fetched',
    executables: ['cutter'],
    health: { args: ['--version'], expect: /^cutter 1\.2\.0\b/ },
    downloads: {
      'darwin-arm64': {
        url: 'https://a.example/cutter.gz',
        maxBytes: published.byteLength,
        unpack: 'gzip',
        sha256: createHash('sha256').update(published).digest('hex'),
        files: { cutter: '' },
        ...release,
      },
    },
    ...fields,
  }
}

function makeToolbelt(tool: PinnedTool, options: Partial<ToolbeltOptions> = {}) {
  const client = vi.fn<typeof fetch>(async () => new Response(gzipSync(PROGRAM)))
  const root = makeFolder()
  const toolbelt = new Toolbelt({ root, tools: [tool], platform: 'darwin-arm64', fetch: client, ...options })
  return { toolbelt, client, root }
}

it('installs a tool on first use, once, and puts it in the place of its launcher', async () => {
  const { toolbelt, client, root } = makeToolbelt(cutter())
  await toolbelt.prepare()
  expect(readFileSync(join(toolbelt.bin, 'cutter'), 'utf8')).toContain('quobrix toolbelt path cutter')
  expect(await toolbelt.check()).toMatchObject([{ tool: 'cutter', state: 'not-installed' }])

  const [path, same] = await Promise.all([toolbelt.executable('cutter'), toolbelt.executable('cutter')])
  expect([path, client.mock.calls.length]).toEqual([same, 1])
  expect(path).toBe(join(root, 'cutter', '1.2.0', 'cutter'))
  expect(readlinkSync(join(toolbelt.bin, 'cutter'))).toBe(path)
  expect(readdirSync(join(root, '.downloads'))).toEqual([])
  const detail = 'cutter 1.2.0 (test)'
  expect(await toolbelt.check()).toMatchObject([{ state: 'ready', detail }])
})

it.each<[string, Partial<ToolRelease>, RegExp]>([
  ['other bytes than the pinned ones', { sha256: '0'.repeat(64) }, /pinned checksum \(expected 0{64}, got/],
  ['more bytes', { maxBytes: 20 }, /larger than its release/],
])('neither keeps nor runs %s', async (_, release, reason) => {
  const { toolbelt, root } = makeToolbelt(cutter(release))
  await toolbelt.prepare()
  await expect(toolbelt.executable('cutter')).rejects.toThrow(reason)
  expect(readdirSync(join(root, '.downloads'))).toEqual([])
  expect(existsSync(join(root, 'cutter'))).toBe(false)
  expect(readFileSync(join(toolbelt.bin, 'cutter'), 'utf8')).toContain('quobrix toolbelt path')
})

it('takes the files of an archive that its release names, and no others', async () => {
  const folder = makeFolder({ 'cutter-arm/cutter': PROGRAM })
  const archive = join(makeFolder(), 'a.tar.gz')
  execFileSync('tar', ['-czf', archive, '-C', folder, 'cutter-arm'])
  const bytes = readFileSync(archive)
  const release = {
    ...({ unpack: 'tar.gz', maxBytes: bytes.byteLength } as const),
    sha256: createHash('sha256').update(bytes).digest('hex'),
  }
  const client = async () => new Response(bytes)
  const install = (inner: string) =>
    makeToolbelt(cutter({ ...release, files: { cutter: inner } }), { fetch: client }).toolbelt.install(
      'cutter',
    )
  expect(readFileSync(join(await install('cutter-arm/cutter'), 'cutter'), 'utf8')).toBe(PROGRAM)
  await expect(install('../a')).rejects.toThrow('The cutter release does not hold ../a.')
})

it("uses the person's own tool where none is pinned, once it is there and answers", async () => {
  const { toolbelt } = makeToolbelt(cutter(), { platform: null })
  const folder = makeFolder()
  vi.stubEnv('PATH', `${toolbelt.bin}:${folder}:${process.env.PATH}`)
  await expect(toolbelt.executable('cutter')).rejects.toThrow('cutter has no release for this computer.')
  expect(await toolbelt.check()).toMatchObject([{ state: 'unsupported' }])

  const own = join(folder, 'cutter')
  writeFileSync(own, PROGRAM.replace('1.2.0', '3.4'), { mode: 0o755 })
  await toolbelt.prepare()
  expect(readlinkSync(join(toolbelt.bin, 'cutter'))).toBe(own)
  expect([await toolbelt.executable('cutter'), await toolbelt.versionOf('cutter')]).toEqual([own, '3.4'])
  expect(await toolbelt.check()).toMatchObject([{ state: 'ready', detail: 'cutter 3.4 (test)' }])
})

it('answers the words of the command', async () => {
  const broken = cutter({}, { health: { args: [], expect: /^cutter 9/ } })
  const { toolbelt } = makeToolbelt(broken)
  const run = (...words: string[]) => runToolbeltCommand(toolbelt, words)
  expect(await run('path', 'cutter')).toEqual({ exit: 0, text: await toolbelt.executable('cutter') })
  const { exit, text } = await run('check')
  expect([exit, JSON.parse(text)]).toMatchObject([
    1,
    { ok: false, summary: expect.stringMatching(/^cutter did not answer/), tools: [{ state: 'broken' }] },
  ])
  expect(await run('path', 'saw')).toEqual({ exit: 2, text: 'quobrix toolbelt path takes one of: cutter.' })
  expect(await run('fly')).toMatchObject({
    exit: 2,
    text: expect.stringMatching(/^No toolbelt command "fly"\.\n\nq/),
  })
  const odd = new Toolbelt({ root: '/a"$b', tools: TOOLS })
  expect((await runToolbeltCommand(odd, ['env'])).text).toBe('export PATH="/a\\"\\$b/bin:$PATH"')
})
