/*
 * Tests how a graphic's source and resource files are kept in a project's folder. A large source
 * arrives in chunks and is taken back by draft id and hash, a manifest is joined with the files it
 * names, and resources are filed under the hash of their bytes. Two tests also overwrite stored
 * files directly, to see that the next read notices the change.
 */
import { beforeEach, expect, it } from 'vitest'
import type { Workspace } from '@/storage/records'
import { projectPath } from '@/storage/workspace/paths'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { listWorkspaceEntries, writeWorkspaceFile } from '@/storage/workspace/workspace-files'
import { assertSceneResources, getGraphicResource, putGraphicResource } from './graphic-resources'
import { stageGraphicSourceChunk, takeStagedGraphicSource } from './source-drafts'
import { loadGraphicSourceFile } from './source-files'

let workspace: Workspace

beforeEach(async () => {
  workspace = await openTestWorkspace()
})

const write = (path: string, content: string) =>
  writeWorkspaceFile(workspace.root, projectPath('film', ...path.split('/')), new Blob([content]))

it('takes a large source in chunks, each once, and gives back the whole', async () => {
  const draftId = crypto.randomUUID()
  const scene = makeScene({ html: '<p>Grüße 👋</p>' })
  const text = JSON.stringify(scene)
  const stage = (offset: number, part: string, finish = false) =>
    stageGraphicSourceChunk('film', { draftId, offset, text: part, finish })
  const middle = text.indexOf('👋')
  // The hand takes two UTF-16 units, so a cut at middle + 1 would leave half a character at the
  // end of this chunk.
  await expect(stage(0, text.slice(0, middle + 1))).rejects.toThrow('Do not split a Unicode character')

  const first = await stage(0, text.slice(0, middle))
  // Offsets count UTF-16 units but bytes count UTF-8. Before the hand, ü and ß take one byte more
  // than their one unit, hence middle + 2.
  expect(first).toEqual({ draftId, nextOffset: middle, bytes: middle + 2 })
  // Sending the same chunk again gives the same answer, so a caller may retry; other text at a
  // used offset is refused.
  expect(await stage(0, text.slice(0, middle))).toEqual(first)
  await expect(stage(0, 'other')).rejects.toThrow('already contains different bytes')
  await expect(stage(middle + 1, 'x')).rejects.toThrow('offset is stale')

  const { sourceHash = '' } = await stage(middle, text.slice(middle), true)
  expect(await takeStagedGraphicSource('film', { draftId, sourceHash })).toEqual(scene)
  await expect(stage(text.length, ' ')).rejects.toThrow('draft is complete')

  const folder = ['graphics', 'drafts', draftId]
  const files = await listWorkspaceEntries(workspace.root, projectPath('film', ...folder))
  // The draft was taken once already, yet a later take must still check the chunks on disk against
  // what was staged.
  for (const { name } of files) if (name.endsWith('.txt')) await write([...folder, name].join('/'), 'changed')
  await expect(takeStagedGraphicSource('film', { draftId, sourceHash })).rejects.toThrow('chunk')
})

it('builds a scene from the files beside its manifest', async () => {
  const { html, css, javascript, ...head } = makeScene({ modules: { 'a.js': 'export {}' } })
  const { modules, ...scene } = head
  const files = { html: 'page.html', css: 'page.css', javascript: 'page.js', modules: { 'a.js': 'lib/a.js' } }
  await write('authoring/title/scene.json', JSON.stringify({ ...scene, files }))
  await write('authoring/title/page.html', '<p>')
  await write('authoring/title/page.css', 'p {}')
  await write('authoring/title/page.js', 'let a')
  // The message gives the path from the project's root, so files are looked up from the manifest's
  // own folder.
  await expect(loadGraphicSourceFile('film', 'authoring/title/scene.json')).rejects.toThrow(
    'Graphic source file is missing in the project’s folder: authoring/title/lib/a.js.',
  )
  await write('authoring/title/lib/a.js', 'export {}')
  expect(await loadGraphicSourceFile('film', 'authoring/title/scene.json')).toEqual({
    ...scene,
    modules,
    html: '<p>',
    css: 'p {}',
    javascript: 'let a',
  })
  // The control says type where kind is expected. No page files lie beside typo.json, so this
  // mistake has to be reported before any missing file.
  const controls = [{ id: 'title', type: 'text', label: 'Title' }]
  await write('authoring/typo.json', JSON.stringify({ ...scene, files, controls }))
  await expect(loadGraphicSourceFile('film', 'authoring/typo.json')).rejects.toThrow(
    /`controls\[0\]\.kind` .*"text", "color"/,
  )
  await write('authoring/bad.json', '{')
  await expect(loadGraphicSourceFile('film', 'authoring/bad.json')).rejects.toThrow('Fix its JSON syntax')
  await expect(loadGraphicSourceFile('film', '../other/scene.json')).rejects.toThrow()
})

it('keeps resources as they are', async () => {
  const file = { name: 'a.png', mimeType: 'image/png', bytes: Uint8Array.of(1, 2, 3) }
  const reference = await putGraphicResource('film', file)
  expect(await putGraphicResource('film', file)).toEqual(reference)
  expect(await getGraphicResource('film', reference)).toEqual(file)
  // Empty bytes are refused with the same message as too many.
  await expect(putGraphicResource('film', { ...file, bytes: new Uint8Array() })).rejects.toThrow('128 MiB')

  const { name, sha256: hash, size, mimeType } = reference
  const scene = makeScene({ resources: [reference], fonts: ['inter'] })
  // The scene names the font as inter, and the stored file inter.woff2 satisfies it.
  const font = { name: 'inter.woff2', hash, size, mimeType: 'font/woff2' }
  const files = [{ name, hash, size, mimeType }, font]
  assertSceneResources(scene, files)
  expect(() => assertSceneResources(scene, files.slice(0, 1))).toThrow('asset or font is missing')
  expect(() => assertSceneResources(scene, [{ ...files[0]!, size: 4 }, font])).toThrow('does not match')

  // The text abc is three bytes long like the picture, so the size still fits and only the
  // checksum can tell. Putting the picture again must not quietly replace the changed file.
  await write(`graphics/content/${hash}.bin`, 'abc')
  await expect(getGraphicResource('film', reference)).rejects.toThrow('checksum does not match')
  await expect(putGraphicResource('film', file)).rejects.toThrow('changed on disk')
})
