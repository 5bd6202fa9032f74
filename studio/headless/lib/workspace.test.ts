/*
 * Checks the workspace readers and writers against real folders on disk, from finding media and
 * fonts to the input that `engineInput` puts together for a call. Each case lays out the files
 * with `makeFolder`, calls the functions and compares what they return or throw. Where files are
 * served by address, the test strips the `served/` prefix that `urlOf` adds and resolves the
 * remaining id, so building and parsing of ids are tested as a pair.
 */
import { existsSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import type { ImportedFontRecord, Project } from '@/document/records'
import type { MediaMetadata, TranscriptEnvelope } from '@/storage/records'
import { engineInput } from './engine-input'
import { readSubjectMattes, resolveMatteFile } from './vision-results'
import {
  collectGraphicScenes,
  copyProjectFontFiles,
  listMediaIds,
  loadProject,
  readGraphicSceneFiles,
  readProjectFontFiles,
  readStoredTranscript,
  resolveMediaFile,
  resolveSceneFile,
  writeMadeFiles,
  writeStoredTranscript,
} from './workspace'
import { makeFolder } from './workspace-fixture'

/**
 * Has the length of a SHA-256 in hex. Only digits and the letters a to f in lower case make a
 * valid one, so `digest('A')` is a bad hash.
 */
const digest = (letter: string) => letter.repeat(64)
const urlOf = (id: string) => `served/${id}`

it('finds the source of a medium among what else lies there', () => {
  // In `named` the recorded `b?.mp4` doesn't exist, but its sanitized form `b_.mp4` does and wins
  // over `a.mp4`, which would be the fallback. In `bare` only `clip.mp4` counts as a source. The
  // transcript in `gone` names another medium and is therefore not returned.
  const workspace = makeFolder({
    'media/named/metadata.json': { fileName: 'b?.mp4' },
    'media/named/a.mp4': '',
    'media/named/b_.mp4': '',
    'media/bare/.DS_Store': '',
    'media/bare/.clip.mp4.12.0f0f.tmp': '',
    'media/bare/thumbnail.jpg': '',
    'media/bare/clip.mp4': '',
    'media/gone/metadata.json': '{ damaged',
    'media/gone/cache/ai/transcript.json': { kind: 'transcript', mediaId: 'named' },
    'outside.mp4': '',
  })
  // The link points out of the medium's folder and must not be taken for a source, so `gone` has
  // none.
  symlinkSync(join(workspace, 'outside.mp4'), join(workspace, 'media/gone/link.mp4'))
  expect(resolveMediaFile(workspace, 'named')).toMatch(/b_\.mp4$/)
  expect(resolveMediaFile(workspace, 'bare')).toMatch(/clip\.mp4$/)
  expect(resolveMediaFile(workspace, 'gone')).toBeUndefined()
  // Listing asks only whether `metadata.json` exists: `gone` counts in spite of its damaged
  // record, and `bare` is left out though it has a source.
  expect(listMediaIds(workspace).sort()).toEqual(['gone', 'named'])
  expect(readStoredTranscript(workspace, 'gone')).toBeUndefined()
  expect(() => resolveMediaFile(workspace, '../projects')).toThrow('single path component')
})

it('keeps the record of a made file apart from the file', () => {
  const workspace = makeFolder()
  const metadata = { id: 'm', duration: 3 } as MediaMetadata
  const base64 = Buffer.from('sound').toString('base64')
  // The folder part is dropped from the name, and what remains would collide with the record. The
  // file is stored as `source-metadata.json` instead, so writing the record afterwards doesn't
  // replace the sound.
  const written = writeMadeFiles(workspace, [
    { mediaId: 'm', fileName: '../metadata.json', base64, metadata },
  ])
  expect(written).toEqual([{ mediaId: 'm', fileName: 'source-metadata.json', duration: 3 }])
  expect(readFileSync(resolveMediaFile(workspace, 'm')!, 'utf8')).toBe('sound')
  expect(listMediaIds(workspace)).toEqual(['m'])

  writeStoredTranscript(workspace, { kind: 'transcript', mediaId: 'm' } as TranscriptEnvelope)
  expect(readStoredTranscript(workspace, 'm')).toMatchObject({ mediaId: 'm' })
})

it('loads a project by its id or as a file', () => {
  const workspace = makeFolder({ 'projects/p/project.json': { id: 'p' }, 'film.json': { id: 'film' } })
  expect(loadProject(workspace, 'p').project.id).toBe('p')
  expect(loadProject(workspace, join(workspace, 'film.json')).project.id).toBe('film')
  // The ending decides the way: without `.json` the name is looked up as an id and fails with a
  // 404, with it the name is a file path and fails with a plain error.
  expect(() => loadProject(workspace, 'other')).toThrow(expect.objectContaining({ statusCode: 404 }))
  expect(() => loadProject(workspace, 'other.json')).toThrow('Project file not found')
})

it('sends the fonts that are there and not too large', () => {
  // The first font lies beside the project file and the second in the workspace. The last two have
  // hashes that can't name a font file, so they never appear in the results.
  const fonts = [
    { sha256: digest('a'), format: 'woff2' },
    { sha256: digest('b'), format: 'truetype' },
    { sha256: digest('A'), format: 'woff2' },
    { sha256: '../../secret', format: 'woff2' },
  ] as ImportedFontRecord[]
  const project = { id: 'p', fonts } as Project
  const folder = makeFolder({
    [`film/fonts/${digest('a')}.woff2`]: 'font',
    [`projects/p/fonts/${digest('b')}.ttf`]: 'large',
  })
  const places = { projectJsonPath: join(folder, 'film/film.json'), workspace: folder }
  const large = join(folder, `projects/p/fonts/${digest('b')}.ttf`)
  // Lengthens the file to one byte over the limit of 32 MiB. Cut back to exactly 32 MiB below, it
  // is sent, so the limit itself is allowed.
  truncateSync(large, 32 * 1024 ** 2 + 1)
  expect(readProjectFontFiles(project, places)).toEqual([
    { sha256: digest('a'), url: 'data:font/woff2;base64,Zm9udA==' },
  ])
  truncateSync(large, 32 * 1024 ** 2)
  expect(readProjectFontFiles(project, places)).toHaveLength(2)

  const target = join(folder, 'copy')
  expect(copyProjectFontFiles(project, join(folder, 'film'), target)).toBe(1)
  // The second run finds the target in place and copies nothing. Font b isn't counted in either
  // run, since it doesn't lie under `film`.
  expect(copyProjectFontFiles(project, join(folder, 'film'), target)).toBe(0)
  expect(existsSync(join(target, `fonts/${digest('a')}.woff2`))).toBe(true)
})

describe('a project with a code-layer scene', () => {
  const scene = { projectId: 'p', revision: digest('1') }
  const manifest = {
    source: { name: 'Title' },
    files: { html: digest('a'), css: digest('b'), javascript: digest('c'), modules: { 'x.js': digest('c') } },
    assets: [{ name: 'logo.png', mimeType: 'image/png', hash: digest('d'), size: 4 }],
  }
  // `changed` replaces whole top-level fields of the manifest, so a test that alters one hash has
  // to spread `manifest.files` itself.
  const folder = (changed: object = {}) =>
    makeFolder({
      [`projects/p/graphics/revisions/${digest('1')}.json`]: { ...manifest, ...changed },
      [`projects/p/graphics/content/${digest('a')}.html`]: '<p>',
      [`projects/p/graphics/content/${digest('b')}.css`]: 'p {}',
      [`projects/p/graphics/content/${digest('c')}.js`]: 'run()',
      [`projects/p/graphics/content/${digest('d')}.bin`]: 'logo',
    })
  // The same scene stands in the main timeline and in a composition, yet is collected once. The
  // project id `..` fails the pattern, and the null item must be gone before the items are
  // destructured.
  const project = {
    timeline: {
      items: [{ type: 'graphic', scene }, null],
      compositions: [
        {
          items: [
            { type: 'graphic', scene },
            { type: 'graphic', scene: { ...scene, projectId: '..' } },
          ],
        },
      ],
    },
  } as Project

  it('reads its texts and serves its other files under an id', () => {
    const workspace = folder()
    expect(collectGraphicScenes(project)).toEqual([scene])
    const files = readGraphicSceneFiles(workspace, scene, urlOf)
    // The module and the main script share one hash, so both are read from the same content file.
    expect(files.source).toMatchObject({ name: 'Title', html: '<p>', modules: { 'x.js': 'run()' } })
    const id = files.assets[0]!.url.replace('served/', '')
    expect(readFileSync(resolveSceneFile(workspace, id)!, 'utf8')).toBe('logo')
    // Only the endings bin, html, css and js are part of a valid scene id, so this one is refused
    // by its form before the disk is asked.
    expect(resolveSceneFile(workspace, id.replace('.bin', '.exe'))).toBeUndefined()
  })

  it('refuses a manifest that names files elsewhere', () => {
    const workspace = folder({ files: { ...manifest.files, css: '../../project' } })
    expect(() => readGraphicSceneFiles(workspace, scene, urlOf)).toThrow('invalid content file')
  })
})

it('hands out a stored matte in pieces', () => {
  // 91 frames in chunks of 30 need four chunks, numbered 0 to 3, so the last is `chunk-00003.bin`.
  // The count comes from the manifest: the other three chunks don't exist here and still get
  // addresses. Without `chunkFrames` no valid count results, which makes `damaged` throw.
  const workspace = makeFolder({
    'media/m/cache/vision/matte-person-1/manifest.json': { frames: 91, chunkFrames: 30 },
    'media/m/cache/vision/matte-person-1/chunk-00003.bin': 'last',
    'media/m/cache/vision/empty/manifest.json': { frames: 0, chunkFrames: 30 },
    'media/m/cache/vision/damaged/manifest.json': { frames: 3 },
  })
  const keys = ['matte-person-1', 'empty', 'never-made'].map((key) => ({ mediaId: 'm', key }))
  const mattes = readSubjectMattes(workspace, keys, urlOf)
  // A matte of zero frames is kept with an empty list, while one without a manifest is left out.
  expect(Object.keys(mattes)).toEqual(['m/matte-person-1', 'm/empty'])
  expect(mattes['m/empty']?.chunks).toEqual([])
  const chunks = mattes['m/matte-person-1']!.chunks
  expect(chunks).toHaveLength(4)
  expect(readFileSync(resolveMatteFile(workspace, chunks[3]!.replace('served/', ''))!, 'utf8')).toBe('last')
  expect(() => readSubjectMattes(workspace, [{ mediaId: 'm', key: 'damaged' }], urlOf)).toThrow('damaged')
  expect(() => readSubjectMattes(workspace, [{ mediaId: 'm', key: '../..' }], urlOf)).toThrow('matte key')
})

describe('the input of a call', () => {
  const makeWorkspace = () =>
    makeFolder({
      ...Object.fromEntries(
        ['used', 'placed', 'other'].flatMap((id) => [
          [`media/${id}/metadata.json`, { id }],
          [`media/${id}/clip.mp4`, 'film'],
        ]),
      ),
      'media/used/cache/ai/transcript.json': { kind: 'transcript', mediaId: 'used' },
      'media/used/cache/vision/faces-1/landmarks.json': { frames: [] },
      'app/presets.json': [{ id: 'preset' }],
    })
  const project = { timeline: { items: [{ id: 'a', type: 'video', mediaId: 'used' }] } }
  // `placed` is named twice and `missing` has no folder; the expected media hold the first once
  // and the second not at all.
  const ops = ['placed', 'placed', 'missing'].map((mediaId) => ({ op: 'addClip', mediaId }))
  const mediaIds = (input: object) =>
    (input as { media?: { mediaId: string }[] }).media?.map(({ mediaId }) => mediaId)

  // Each row gives a method, its media and its fields. `applyEdits` gets only media that the
  // project or the operations name, the other two also get `other`. Both sides are sorted, so
  // order isn't tested.
  it.each([
    ['applyEdits', ['used', 'placed'], ['ops', 'project', 'media']],
    ['placeAudio', ['other', 'placed', 'used'], ['ops', 'project', 'media', 'savedPresets']],
    ['editorTool', ['other', 'placed', 'used'], ['ops', 'project', 'media', 'landmarks', 'savedPresets']],
  ])('holds what %s reads', (method, media, fields) => {
    const input = engineInput(method, makeWorkspace(), { ops, project }, urlOf)
    expect(mediaIds(input)?.sort()).toEqual([...media].sort())
    expect(Object.keys(input).sort()).toEqual([...fields].sort())
  })

  it('has transcripts only where a method hears them, and no media without a project', () => {
    const workspace = makeWorkspace()
    const verified = engineInput('verifyProject', workspace, { project }, urlOf)
    expect(verified.media).toEqual([
      expect.objectContaining({ mediaId: 'used', transcript: expect.anything(), url: 'served/used' }),
    ])
    expect(engineInput('frameImage', workspace, { project }, urlOf).media).toEqual([
      expect.not.objectContaining({ transcript: expect.anything() }),
    ])
    // Operations that name media bring none along when the project is absent. Without a workspace,
    // the project passes through alone, with neither media nor presets.
    expect(engineInput('applyEdits', workspace, { ops }, urlOf)).toEqual({ ops })
    expect(engineInput('placeAudio', undefined, { project }, urlOf)).toEqual({ project })
  })
})
