/*
 * Runs whole imports against a small compiler package that installCompiler writes to disk, from
 * the digest check to the timeline records. That package takes its compile result from the
 * project's compiled.json and serves the page from a loopback server. The compiler counts its
 * loads in globalThis.compilersLoaded, which the tests share: the first one needs the counter to
 * be absent, and the second expects one load after two compilations. Their order therefore
 * matters.
 */
import { createHash } from 'node:crypto'
import { existsSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { compileHyperframesPage, type HyperframesPackage } from './hyperframes'
import { importedTimeline, importHyperframes } from './hyperframes-import'
import { readGraphicSceneFiles } from './workspace'
import { makeFolder } from './workspace-fixture'

const CHUNK = 'chunk-2ZLYSXZC.js'
const RUNTIME_FILE = 'hyperframe.runtime.iife.js'
const RUNTIME = 'window.__hf = {}'

/** Compiles a page to itself; `compiled.json` beside it is the rest of the answer. */
const COMPILER = `
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
globalThis.compilersLoaded = (globalThis.compilersLoaded ?? 0) + 1
const VIRTUAL_TIME_SHIM = 'window.shim = true'
async function compileForRender(folder, page, downloads, { log }) {
  log.info('compiling')
  return { html: readFileSync(page, 'utf8'), ...JSON.parse(readFileSync(join(folder, 'compiled.json'), 'utf8')) }
}
async function createFileServer({ compiledDir, preHeadScripts, headScripts }) {
  const scripts = [...preHeadScripts, ...headScripts].map((text) => '<script>' + text + '</script>')
  const html = readFileSync(join(compiledDir, 'index.html'), 'utf8').replace('<head>', '<head>' + scripts.join(''))
  const answer = (_, response) => response.writeHead(html.includes('refused') ? 404 : 200).end(html)
  const server = createServer(answer)
  await new Promise((listening) => server.listen(0, '127.0.0.1', listening))
  return { url: 'http://127.0.0.1:' + server.address().port, close: () => server.close() }
}
export { createFileServer }
`

/**
 * Gives the hash in lower-case hex, the form in which installCompiler puts it into the checksum
 * lines.
 */
function sha256(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

/** A stand-in of the outside package. */
function installCompiler(): HyperframesPackage {
  // The type "module" in package.json makes Node read the chunk, a .js file with import
  // statements, as an ES module.
  const root = makeFolder({
    'node_modules/hyperframes/package.json': { name: 'hyperframes', type: 'module' },
    [`node_modules/hyperframes/dist/${CHUNK}`]: COMPILER,
    [`node_modules/hyperframes/dist/${RUNTIME_FILE}`]: RUNTIME,
  })
  // One line for each file: its hash, two spaces, its name and a line break, the chunk before the
  // runtime. The digest is the hash of these lines joined, so another byte, name or order gives
  // another digest.
  const sums = [`${sha256(COMPILER)}  ${CHUNK}\n`, `${sha256(RUNTIME)}  ${RUNTIME_FILE}\n`]
  return { folder: join(root, 'node_modules', 'hyperframes'), digest: sha256(sums.join('')) }
}

/**
 * Spread into the compiler's answer beside the html. Four seconds at the default 30 frames per
 * second make the 120 frames expected below.
 */
const COMPILED = { width: 1280, height: 720, staticDuration: 4, audios: [] }

it('runs no outside code that differs from what was published', async () => {
  const framework = installCompiler()
  const folder = makeFolder({ 'index.html': '<html><head></head></html>', 'compiled.json': COMPILED })
  // One added space leaves the script's behaviour as it was but changes its hash, and with it the
  // digest.
  writeFileSync(join(framework.folder, 'dist', RUNTIME_FILE), `${RUNTIME} `)
  const compiling = compileHyperframesPage(folder, { workDir: makeFolder(), framework })
  await expect(compiling).rejects.toThrow('HyperFrames was modified.')
  // The chunk raises this counter as its first statement, so a missing counter shows that none of
  // it ran. This holds only while no earlier test in the same process has loaded the compiler.
  expect(globalThis).not.toHaveProperty('compilersLoaded')
})

it('loads the compiler once and tells when it cannot serve the page', async () => {
  const framework = installCompiler()
  const folder = makeFolder({ 'index.html': '<html><head></head></html>', 'compiled.json': COMPILED })
  const { page } = await compileHyperframesPage(folder, { workDir: makeFolder(), framework })
  // The result is the page as the server answers it, not the file on disk: the shim stands first
  // in the head and the runtime after it.
  expect(page).toBe(
    `<html><head><script>window.shim = true</script><script>${RUNTIME}</script></head></html>`,
  )
  // The package's server answers 404 for a page that contains this word.
  writeFileSync(join(folder, 'index.html'), 'refused')
  // This package lies in a new folder but has the same content and digest; the counter still has
  // to stay at one.
  const again = compileHyperframesPage(folder, { workDir: makeFolder(), framework: installCompiler() })
  await expect(again).rejects.toThrow('HyperFrames could not serve the compiled page (404).')
  expect(globalThis).toHaveProperty('compilersLoaded', 1)
})

it('turns a project into a stored scene with its files, and its sounds into clips', async () => {
  const framework = installCompiler()
  // The points are out of order, one gain is a text, one point has no gain and one is null. Only
  // the first two may survive, sorted by time.
  const lanes = [
    {
      target: 'volume',
      points: [{ t: 1, v: '0.5' }, { t: 0, v: 1 }, { t: 2 }, null],
    },
  ]
  // The JSON goes into a double-quoted attribute, so its quotes are written as entities; parseHtml
  // turns them back.
  const automation = JSON.stringify({ version: 1, lanes }).replaceAll('"', '&quot;')
  // The logo is named in two spellings, which count as two references to one file. The photo's
  // name is URL-encoded, missing.png does not exist and ../secret.png leads out of the project.
  // The intro scene includes itself, which must not keep the search for pages running. In
  // compiled.json, music ends before it starts, so its length has to come from the medium, and
  // voice lies outside the folder.
  const folder = makeFolder({
    'index.html': `<!DOCTYPE html><html><head><title> Launch
      film </title><script type="module" src="main.js"></script></head><body>
      <img src="img/logo.png"><img src="./img/logo.png"><img src="my%20photo.png"><img src="missing.png">
      <div style="background: url(../secret.png)" data-composition-src="scenes/intro.html?x"></div>
      <audio id="music" src="music.mp3" data-start="0" data-automation="${automation}"><source src="music.mp3"></audio>
      <p>after</p></body></html>`,
    'scenes/intro.html':
      '<div data-composition-src="./scenes/intro.html"></div><script>setInterval(() => Date.now())</script>',
    'main.js': "import './lib/util.js?v=2'; import 'three'",
    'lib/util.js': 'export {}',
    'img/logo.png': 'logo',
    'my photo.png': 'photo',
    'music.mp3': 'music',
    'compiled.json': {
      ...COMPILED,
      audios: [
        { id: 'music', type: 'audio', src: 'music.mp3', start: 1, end: 0, volume: 4 },
        { id: 'voice', type: 'audio', src: '../voice.mp3', start: 0, end: 1 },
      ],
    },
  })
  const workspace = makeFolder()
  // The medium lasts 2 seconds; the length of the clip is derived from this.
  const importAudio = vi.fn(async () => ({ mediaId: 'medium', duration: 2 }))
  const imported = await importHyperframes(folder, {
    workspace,
    workDir: makeFolder(),
    importAudio,
    framework,
  })

  // The line break and spaces inside the title shrink to one space, and those around it go.
  expect(imported).toMatchObject({ name: 'Launch film', width: 1280, height: 720, durationFrames: 120 })
  // Each page is reported once, under its own path, although the intro scene names itself.
  expect(imported.checks).toEqual([
    expect.stringMatching(/^index\.html: fix missing_local_asset: names “missing\.png”, “\.\.\/secret\.png”/),
    expect.stringMatching(/^scenes\/intro\.html: consider non_deterministic_code: /),
  ])
  // The voice is passed over before anything is imported, because its path leaves the project.
  expect(importAudio.mock.calls).toEqual([[join(folder, 'music.mp3')]])

  const { source, assets } = readGraphicSceneFiles(workspace, imported.scene, (id) => id)
  // The second spelling of the logo gets a copy named logo-2, and the space in the photo's name
  // becomes an underscore. lib/util.js comes from the import in main.js, without its query; the
  // bare import of three adds no file. The list is in the order of names, not of their use.
  expect(assets.map(({ name }) => name)).toEqual([
    'img/logo-2.png',
    'img/logo.png',
    'lib/util.js',
    'main.js',
    'my_photo.png',
  ])
  expect(source).toMatchObject({ html: expect.not.stringContaining('<audio') })
  expect(source).toMatchObject({
    html: expect.stringContaining(
      '<img src="img/logo.png"><img src="img/logo-2.png"><img src="my_photo.png"><img src="missing.png">',
    ),
  })
  // Taking out the audio element together with its source child must leave what follows it.
  expect(source).toMatchObject({ html: expect.stringContaining('<p>after</p>') })

  const { tracks, items, keyframes } = importedTimeline(imported)
  expect(tracks.map(({ name, kind, order }) => [name, kind, order])).toEqual([
    ['Composition', 'video', 0],
    ['music', 'audio', 1],
  ])
  expect(items[0]).toMatchObject({ type: 'graphic', trackId: tracks[0]!.id, scene: imported.scene })
  // The sound starts at 1 s, frame 30. Without a usable end it runs to min(4, 1 + 2) = 3 s, which
  // makes 60 frames. A gain of 4 is about 12.04 dB and is held to 12.
  expect(items[1]).toMatchObject({
    type: 'audio',
    trackId: tracks[1]!.id,
    mediaId: 'medium',
    from: 30,
    durationInFrames: 60,
    sourceStart: 0,
    sourceEnd: 60,
    sourceFps: 30,
    volume: 12,
  })
  // At the normal rate the field is left out instead of being written as 1.
  expect(items[1]).not.toHaveProperty('speed')
  const [{ itemId, properties }] = keyframes as [(typeof keyframes)[0]]
  expect(itemId).toBe(items[1]!.id)
  // Gain 1 is 0 dB and gain 0.5 about -6.02 dB. The point at 1 s lands on frame 30: the clip's own
  // start is not added.
  expect(properties[0]!.keyframes.map(({ frame, value }) => [frame, value])).toEqual([
    [0, 0],
    [30, expect.closeTo(-6.02, 2)],
  ])
})

it('writes nothing when the project has no page or no length', async () => {
  const framework = installCompiler()
  const workspace = makeFolder()
  const options = { workspace, workDir: makeFolder(), framework, importAudio: vi.fn() }
  const empty = makeFolder()
  // The refusal has to name the folder that has no page.
  await expect(importHyperframes(empty, options)).rejects.toThrow(basename(empty))
  const endless = makeFolder({ 'index.html': '<p>', 'compiled.json': { ...COMPILED, staticDuration: 0 } })
  await expect(importHyperframes(endless, options)).rejects.toThrow('The composition has no duration')
  // Both refusals come before the scene is written, so the workspace has no projects folder.
  expect(existsSync(join(workspace, 'projects'))).toBe(false)
})
