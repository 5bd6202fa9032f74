/*
 * Drives the command line from outside and checks exit codes, JSON answers and the files that are
 * left on disk. The tests share one `terminal` with one folder, and they depend on their order:
 * the first writes `project.json` and fills the `library` workspace, and later ones render, edit
 * and query that same project. Where an answer alone proves too little, the helpers at the end
 * look at the system itself: which processes run, which bytes lie in the folder, and which colours
 * a picture has.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { fileEvidence } from '@/headless/file-evidence'
import { type RunningProcess, runningProcesses } from '@/headless/lib/running-processes'
import { childrenOf, FFMPEG, FFPROBE, openTerminal, waitForEnd } from './terminal'

const terminal = openTerminal()
/**
 * Taken apart once, so that every test works in the same folder. A file that one test leaves there
 * is seen by the next ones.
 */
const { folder, runtimeFolder, engine, makeFile, run, servicePid, start } = terminal

// Each source gets a plain colour or pitch of its own, so that a pixel of the finished film tells
// which clip it came from. `pier.mp4` has no sound and runs at 25 fps, which gives the import
// something different to report than `boat.mp4` with 30 fps and sound.
beforeAll(() => {
  const sound = (pitch: number, seconds: number) => ['-f', 'lavfi', '-i', `sine=${pitch}:d=${seconds}`]
  const picture = (color: string, rest: string) => ['-f', 'lavfi', '-i', `color=${color}:${rest}`]
  const film = ['-pix_fmt', 'yuv420p', '-c:v', 'libx264']
  makeFile('boat.mp4', [...picture('red', 's=320x180:r=30:d=3'), ...sound(330, 3), ...film, '-c:a', 'aac'])
  makeFile('pier.mp4', [...picture('blue', 's=320x180:r=25:d=3'), ...film])
  makeFile('map.png', [...picture('lime', 's=320x180'), '-frames:v', '1'])
  makeFile('song.mp3', sound(220, 6))
  // Set in the test process too, because `fileEvidence` is called here directly and not through a
  // command.
  vi.stubEnv('QUOBRIX_FFMPEG', FFMPEG)
  vi.stubEnv('QUOBRIX_FFPROBE', FFPROBE)
})

afterAll(() => terminal.close())

test('a film is made, looked at and delivered from the terminal', async () => {
  const library = ['--workspace', 'library']
  const created = await engine('project', 'create', '--name', 'Harbour', '--out', 'project.json')
  expect(created).toMatchObject({ exit: 0, output: { ok: true, command: 'project create' } })

  const imported = []
  // Imported one after the other, so that the answers stand in the order of the names. The
  // expectation below and the unpacking into `boat`, `pier`, `map` and `song` both rely on that
  // order.
  for (const file of ['boat.mp4', 'pier.mp4', 'map.png', 'song.mp3']) {
    imported.push((await engine('import', file, ...library)).output)
  }
  expect(imported).toMatchObject([
    { mimeType: 'video/mp4', width: 320, height: 180, duration: 3, fps: 30, hasAudio: true },
    { mimeType: 'video/mp4', fps: 25, hasAudio: false },
    { mimeType: 'image/png', width: 320, height: 180 },
    { mimeType: 'audio/mpeg', hasAudio: true },
  ])
  // Its letters are no UTF-8, so that no browser shows it as it is.
  const crest =
    '<svg xmlns="http://www.w3.org/2000/svg" id="\xfc" width="90" height="60"><image href="img/lion.png"/></svg>'
  // In latin1 the letter \xfc becomes the single byte FC, which is not valid UTF-8. Reading the
  // stored copy as UTF-8 and getting the same string back shows that the import wrote it anew in
  // UTF-8.
  writeFileSync(join(folder, 'crest.svg'), crest, 'latin1')
  const { output: drawing } = await engine('import', 'crest.svg', ...library)
  // The drawing refers to `img/lion.png`, and the note names it without its folder. A missing
  // picture is told in a note; it does not make the import fail.
  expect(drawing).toMatchObject({ width: 90, notes: ['pictures in other files are missing: lion.png'] })
  const stored = join(folder, 'library', 'media', String(drawing.assetId), 'crest.svg')
  expect(readFileSync(stored, 'utf8')).toBe(crest)

  const [boat, pier, map, song] = imported.map(({ assetId }) => assetId)

  // Stands for the `trackId` in the result of the operation whose `callerId` is `pictures`. The id
  // does not exist before the edit runs, so later operations can only point at it, and must come
  // after the one they point at.
  const pictures = { $ref: 'pictures#/trackId' }
  // At 30 fps the pictures lie end to end: the red boat on frames 0 to 90, split at 30, the blue
  // pier on 90 to 120, and the lime map on 120 to 150. The song covers all 150 frames, which is 5
  // seconds, and the white title lies over the pier alone. The list holds eight operations, the
  // number that `applied` must report.
  writeFileSync(
    join(folder, 'edits.json'),
    JSON.stringify([
      { op: 'addTrack', callerId: 'pictures', kind: 'video', name: 'Pictures' },
      { op: 'addTrack', callerId: 'titles', kind: 'video', name: 'Titles', above: pictures },
      { op: 'addClip', callerId: 'boat', mediaId: boat, trackId: pictures, from: 0 },
      { op: 'split', id: { $ref: 'boat#/id' }, frame: 30 },
      { op: 'addClip', mediaId: pier, trackId: pictures, from: 90, sourceRange: [1, 2] },
      { op: 'addClip', mediaId: map, trackId: pictures, from: 120, durationInFrames: 30 },
      { op: 'addClip', mediaId: song, from: 0, durationInFrames: 150 },
      {
        op: 'addText',
        text: 'Harbour',
        fontSize: 300,
        color: '#ffffff',
        trackId: { $ref: 'titles#/trackId' },
        from: 90,
        durationInFrames: 30,
      },
    ]),
  )
  const edited = await engine('edit', 'edits.json', '--project', 'project.json', '--in-place', ...library)
  expect(edited).toMatchObject({ exit: 0, output: { ok: true, applied: 8 } })

  const looks = []
  // One frame from each picture: 45 is in the second half of the split boat, 100 is in the pier
  // under the title, and 130 is in the map.
  for (const frame of [45, 100, 130]) {
    const out = `frame-${frame}.png`
    const place = ['--frame', String(frame), '--width', '320', '--out', out]
    const { output } = await engine('look', 'project.json', ...place, ...library)
    expect(output).toMatchObject({ ok: true, frame, width: 320, height: 180, warnings: [] })
    looks.push(shareOfColors(join(folder, out)))
  }
  // `toEqual` allows no further colour, so even a few stray white pixels would fail here, as a
  // `white` entry of 0.
  expect(looks[0]).toEqual({ red: 1 })
  // The title covers only part of the frame and its edges are mixed colours that count for
  // nothing. Lower bounds are therefore used here, not exact shares.
  expect(looks[1]!.white).toBeGreaterThan(0.02)
  expect(looks[1]!.blue).toBeGreaterThan(0.7)
  expect(looks[2]).toEqual({ lime: 1 })

  const size = ['--resolution', '320x180', '--quality', 'low']
  const rendered = await engine('render', 'project.json', '--out', 'harbour.mov', ...size, ...library)
  const film = join(folder, 'harbour.mov')
  expect(rendered).toMatchObject({
    exit: 0,
    output: { ok: true, out: film, durationSeconds: 5, leftOut: [], warnings: [] },
  })

  // Checks the film by itself and not by what the render said about it: codec, size, rate and
  // length are read from the file.
  const evidence = await fileEvidence(film, { durationSeconds: 5 }, 'off')
  expect(evidence.fileVideo).toEqual({ codec: 'h264', width: 320, height: 180, fps: 30, seconds: 5 })
  // Findings of a lower severity are let through; only those marked `fail` count.
  expect(evidence.fileFindings.filter(({ severity }) => severity === 'fail')).toEqual([])
  expect(evidence.mixFindings.filter(({ severity }) => severity === 'fail')).toEqual([])
  // The quarter points of 150 frames, rounded down: 37.5 gives 37, then 75, and 112.5 gives 112.
  expect(evidence.fileFrames?.map(({ frame }) => frame)).toEqual([37, 75, 112])
})

test('the next command finds the browser that the last one used', async () => {
  await engine('project', 'create')
  const service = servicePid()!
  // Taken after a command has ended, so whatever still runs below the service outlived that
  // command.
  const browsers = childrenOf(service)
  expect(browsers).toHaveLength(1)
  expect(await engine('project', 'create')).toMatchObject({ exit: 0 })
  // Both the service and its browser must keep their process ids. A browser that was closed and
  // started again would give the same answers, but another id.
  expect([servicePid(), childrenOf(service)]).toEqual([service, browsers])
})

test('a film is whole though the GPU goes away on the way, and the next command draws as before', async () => {
  const title = { text: 'Harbour', fontSize: 300, from: 0, durationInFrames: 30 }
  const blur = { type: 'gpu-effect', gpuEffectType: 'gpu-gaussian-blur' }
  const ops = [
    { op: 'addText', callerId: 'title', ...title },
    { op: 'addEffect', itemId: { $ref: 'title#/id' }, effect: blur },
  ]
  await engine('project', 'create', '--out', 'blurred.json')
  const edited = await engine('edit', JSON.stringify(ops), '--project', 'blurred.json', '--in-place')
  expect(edited).toMatchObject({ exit: 0 })
  const look = (out: string) =>
    engine('look', 'blurred.json', '--frame', '15', '--width', '320', '--out', out)
  const render = (out: string) =>
    engine('render', 'blurred.json', '--out', out, '--resolution', '320x180', '--deterministic')
  await look('before.png')
  // An untouched render is timed first, so that the second one can be disturbed about halfway: if
  // it took 4000 ms, the GPU process is killed after 2000 ms. Its film is also the one to compare
  // with.
  const startedAt = performance.now()
  await render('untouched.mp4')
  const tookMs = performance.now() - startedAt

  // Not awaited yet, because the kill has to happen while this render is running.
  const rendering = render('interrupted.mp4')
  await delay(tookMs / 2)
  // Only the GPU process is killed. The browser and the service stay alive and have to cope with
  // the loss.
  for (const browser of childrenOf(servicePid()!)) process.kill(gpuProcessOf(browser), 'SIGKILL')
  expect(await rendering).toMatchObject({ exit: 0, output: { leftOut: [], warnings: [] } })
  expect(await look('after.png')).toMatchObject({ exit: 0, output: { warnings: [] } })
  const [untouched, interrupted, before, after] = [
    ...['untouched.mp4', 'interrupted.mp4', 'before.png', 'after.png'],
  ].map((name) => readFileSync(join(folder, name)))
  // Comparing bytes asks more than comparing looks, and it needs `--deterministic`: two renders of
  // one project must give equal files before a difference can be blamed on the lost GPU.
  expect(interrupted!.equals(untouched!)).toBe(true)
  expect(after!.equals(before!)).toBe(true)
})

test('an agent finds and runs commands over MCP', async () => {
  const server = start(['mcp', '--project', 'project.json'], {}, 'pipe')
  const client = { name: 'agent', version: '1' }
  const execute = { command: 'property list', args: { itemType: 'text' } }
  // Four messages but three answers: `notifications/initialized` has no id, and JSON-RPC gives no
  // response to a notification.
  const requests = [
    {
      id: 1,
      method: 'initialize',
      params: { protocolVersion: '2025-06-18', capabilities: {}, clientInfo: client },
    },
    { method: 'notifications/initialized' },
    { id: 2, method: 'tools/call', params: { name: 'search', arguments: { query: 'title' } } },
    { id: 3, method: 'tools/call', params: { name: 'execute', arguments: execute } },
  ]
  // One JSON object for each line, which is how MCP frames messages over standard input and
  // output.
  for (const request of requests) server.stdin!.write(`${JSON.stringify({ jsonrpc: '2.0', ...request })}\n`)
  const answers: { id: number; result: { isError?: boolean } }[] = []
  for await (const line of createInterface(server.stdout!)) {
    answers.push(JSON.parse(line))
    // Closing the input after the third answer lets the server finish. The loop ends only once the
    // server's output closes, so without this the test would wait until its timeout.
    if (answers.length === 3) server.stdin!.end()
  }
  // The order of the answers is checked along with their success. A result without `isError`
  // counts as a success.
  expect(answers.map(({ id, result }) => [id, result.isError ?? false])).toEqual([
    [1, false],
    [2, false],
    [3, false],
  ])
})

test('the commands of the editor work on a project file, in its sequences too', async () => {
  await engine('project', 'create', '--name', 'Cards', '--out', 'cards.json')
  // Runs one command on `cards.json` and returns its parsed answer. `JSON.stringify` drops
  // `sequence` when it is undefined, so such a step names no sequence at all.
  const command = async (name: string, args: object, sequence?: string) => {
    const step = JSON.stringify({ command: name, args, sequence })
    const { exit, printed } = await run([
      'execute',
      step,
      '--project',
      'cards.json',
      '--workspace',
      'library',
    ])
    // The name and the printed text are compared along with the exit code, so that a failure shows
    // which command went wrong and what it said.
    expect([name, exit, printed]).toMatchObject([name, 0, expect.anything()])
    return JSON.parse(printed)
  }
  await command('track add', { kind: 'video', name: 'Titles' })
  const title = { text: 'Harbour', trackId: 'T1', atFrame: 0, durationFrames: 60 }
  const { changed } = await command('text add', title)
  // The first six characters of the id are enough to address the clip, and the answer must still
  // name it in full.
  const moved = { itemIds: [changed[0].slice(0, 6)], transform: { y: 200 } }
  expect(await command('clip transform', moved)).toMatchObject({ changed })

  const page = {
    html: '<p>Open</p>',
    css: 'p { color: #fff }',
    javascript: 'globalThis.renderGraphicFrame = () => {}',
  }
  const size = { width: 320, height: 180, fps: 30, durationFrames: 30 }
  const source = { version: 1, kind: 'html', name: 'Card', controls: [], ...size, ...page }
  await command('graphic create', { source, atFrame: 60, target: { type: 'new', name: 'Cards' } })
  expect((await command('look frame', { frame: 70 })).data.warnings).toEqual([
    expect.stringMatching(/^Scaled stills/),
  ])
  const subtitles = { format: 'srt', fileName: 'cards', range: { fromFrame: 0, toFrame: 60 } }
  // The same export runs twice with the same arguments. The second must not overwrite the first,
  // and gets ` (2)` in its name.
  for (const name of ['cards.srt', 'cards (2).srt']) {
    expect((await command('caption export', subtitles)).data).toMatchObject({ relPath: `exports/${name}` })
    expect(readFileSync(join(folder, 'exports', name), 'utf8')).toContain('Harbour')
  }

  await command('sequence new', { name: 'Teaser' })
  await command('run_script', { source: "text('Soon', { name: 'Soon' })" }, 'Teaser')
  // The text made by the script counts in `Teaser` alone. The main sequence still has its own two
  // clips, the title and the graphic.
  expect((await command('clip list', {}, 'Teaser')).data).toMatchObject({ total: 1 })
  expect((await command('clip list', {})).data).toMatchObject({ total: 2 })
  const picture = await command('look frame', { frame: 5 }, 'Teaser')
  expect(readFileSync(picture.images[0].path).length).toBeGreaterThan(0)
})

describe('what goes wrong is told in a sentence and changes nothing', () => {
  const edit = ['--project', 'project.json', '--in-place']

  // Each row holds the words of the command, the exit code, the error code and a part of the
  // message. The last row renders `project.json` without naming the workspace that holds its
  // media, which is why they are not found.
  test.each([
    [['rendr', 'project.json'], 2, 'usage', 'Did you mean engine render?'],
    [['render', 'project.json', '--otu', 'a.mp4'], 2, 'usage', 'did you mean --out?'],
    [['edit', '[{"op":"addTxt"}]', ...edit], 4, 'invalid_input', 'did you mean "addText"?'],
    [['edit', '[]', '--project', 'project.json'], 2, 'usage', 'Pass --out <file>'],
    [
      ['edit', '[]', '--project', 'broken.json', '--in-place'],
      4,
      'invalid_input',
      'broken.json is not valid JSON',
    ],
    [['validate', 'strange.json'], 6, 'invalid_project', 'The project is not valid.'],
    [['look', 'none.json', '--out', 'a.png'], 3, 'not_found', 'Project not found: none.json'],
    [['import', 'none.mp4', '--workspace', 'library'], 3, 'not_found', 'none.mp4'],
    [
      ['import', 'notes.mp4', '--workspace', 'library'],
      4,
      'invalid_input',
      'notes.mp4: This file is damaged',
    ],
    [['import', 'empty.mp4', '--workspace', 'library'], 4, 'invalid_input', 'File is empty'],
    [['import', 'notes.txt', '--workspace', 'library'], 4, 'invalid_input', 'Unsupported file type: txt'],
    [['render', 'project.json', '--out', 'a.mp4'], 3, 'not_found', 'not found on disk'],
  ])('%j', async (words, exit, code, message) => {
    // Written again for each row and before the folder is recorded, so that these files are part
    // of the state that must not change. `broken.json` breaks off in the middle, while
    // `strange.json` is proper JSON with a number as its name; the two lead to different exit
    // codes, 4 and 6.
    writeFileSync(join(folder, 'broken.json'), '{"id": ')
    writeFileSync(join(folder, 'strange.json'), '{"id": "strange", "name": 5}')
    for (const notes of ['notes.mp4', 'notes.txt']) writeFileSync(join(folder, notes), 'no film')
    writeFileSync(join(folder, 'empty.mp4'), '')
    const before = contentsOf(folder)
    const answer = await engine(...words)
    expect(answer).toMatchObject({ exit, output: { ok: false, error: { code } } })
    expect(answer.output.error?.message).toContain(message)
    expect(contentsOf(folder)).toEqual(before)
  })

  // The captions above went to an `exports` folder directly below `folder`. From such a place
  // `../a.mp4` would land in `folder` itself, where `contentsOf` would find it.
  test('a name that leads out of the exports folder', async () => {
    const before = contentsOf(folder)
    const range = '{"fromFrame":0,"toFrame":9}'
    const words = ['render', '--format', 'mp4', '--file-name', '../a.mp4', '--range', range]
    const answer = await run([...words, '--project', 'project.json'])
    expect(answer.exit).toBe(2)
    expect(contentsOf(folder)).toEqual(before)
  })
})

// SIGKILL cannot be caught, so in that case the killed command has no chance to tidy up after
// itself. The outcome must nevertheless be the same as for the other two signals.
test.each(['SIGINT', 'SIGTERM', 'SIGKILL'] as const)(
  'a render keeps others off its film, and %s leaves no process and no file of it',
  async (signal) => {
    // With the service off, the engine and its browser run below this command and can be found
    // from its process id. The temporary folder lies inside `folder`, so that anything forgotten
    // there shows up in `contentsOf`.
    const places = { TMPDIR: join(folder, 'temporary'), QUOBRIX_RENDER_SERVICE: 'off' }
    mkdirSync(places.TMPDIR, { recursive: true })
    const before = contentsOf(folder)
    const words = ['render', 'project.json', '--out', 'killed.mp4', '--workspace', 'library']
    const rendering = start(['engine', ...words], places)
    // Waits until the browser is up; a signal sent earlier would not show whether the browser is
    // ended too.
    const processes = await vi.waitUntil(() => engineAndBrowser(rendering.pid!), { timeout: 30_000 })
    // Asks for the same film while the first render is still alive, and must be refused without
    // disturbing it.
    const second = await engine(...words)
    expect(second).toMatchObject({ exit: 4, output: { ok: false, error: { code: 'invalid_input' } } })
    expect(second.output.error?.message).toContain('Another command is rendering')

    rendering.kill(signal)
    // The process ids were collected before the signal, because children can no longer be found
    // through a parent that has ended. The files are compared only after all of these processes
    // are gone, so that none can still write or remove one.
    await waitForEnd([rendering.pid!, ...processes])
    expect(contentsOf(folder)).toEqual(before)
  },
)

test('of two renders to one film that an agent asks for at once, one is refused', async () => {
  // Long enough that the second asks before the first is done.
  const range = { fromFrame: 0, toFrame: 30 }
  const args = { format: 'mp4', fileName: 'both.mp4', range, quality: 'low' }
  const call = ['execute', JSON.stringify({ command: 'render', args }), '--project', 'project.json']
  const answers = await Promise.all([1, 2].map(() => run([...call, '--workspace', 'library'])))
  // Either of the two may win, so the exit codes are sorted before they are compared, and the
  // refused one is looked up by its code.
  expect(answers.map(({ exit }) => exit).sort()).toEqual([0, 1])
  const refused = answers.find(({ exit }) => exit === 1)
  expect(refused?.printed).toContain('Another command rendered')
})

/** Chrome leads its processes as a group. */
function gpuProcessOf(browser: number): number {
  // The group has to match as well, because the process list can hold GPU processes of other
  // browsers.
  const isGpuProcess = ({ group, command }: RunningProcess) =>
    group === browser && command.includes('--type=gpu-process')
  return runningProcesses().find(isGpuProcess)!.pid
}

/** The engine that a command started and the browser that this one did, once both run. */
function engineAndBrowser(command: number): number[] | undefined {
  // Gives undefined as long as either process is missing, which keeps `vi.waitUntil` asking. Once
  // both run, the engine comes first in the list and its browser after it.
  const [program] = childrenOf(command)
  const browsers = program === undefined ? [] : childrenOf(program)
  return browsers.length > 0 ? [program!, ...browsers] : undefined
}

/** Every file with its bytes, apart from what the service keeps for itself. */
function contentsOf(root: string): Record<string, string> {
  const files = readdirSync(root, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => !file.startsWith(runtimeFolder))
  // Keyed by path, with the content as base64, so that one `toEqual` finds added, removed and
  // changed files alike. Empty folders do not count.
  return Object.fromEntries(files.map((file) => [file, readFileSync(file, 'base64')]))
}

/** How much of a picture has which plain colour; what is mixed at edges is left out. */
function shareOfColors(file: string): Record<string, number> {
  const colors = { red: [255, 0, 0], blue: [0, 0, 255], lime: [0, 255, 0], white: [255, 255, 255] }
  // Unpacks the picture to three bytes for each pixel: 320x180 gives 172,800 bytes. Node stops a
  // child whose output passes 1 MiB unless `maxBuffer` is raised, so a much larger picture would
  // not get through here.
  const pixels = execFileSync(FFMPEG, ['-v', 'error', '-i', file, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'])
  const count = pixels.length / 3
  const shares: Record<string, number> = {}
  for (let at = 0; at < pixels.length; at += 3) {
    for (const [name, color] of Object.entries(colors)) {
      // Every channel must be within 40 of the plain colour, which forgives small shifts from
      // encoding. (250, 4, 0) counts as red, while (255, 128, 128) from the edge of a letter
      // counts as nothing. The four colours lie 255 apart in at least one channel, so a pixel
      // never counts twice.
      if (color.every((level, channel) => Math.abs(level - pixels[at + channel]!) < 40)) {
        shares[name] = (shares[name] ?? 0) + 1 / count
      }
    }
  }
  // Rounded to hundredths, since adding 1 / count thousands of times does not give exactly 1.
  return Object.fromEntries(
    Object.entries(shares).map(([name, share]) => [name, Math.round(share * 100) / 100]),
  )
}
