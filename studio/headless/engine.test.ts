/*
 * Runs the command line in this process and checks its printed answers and exit codes, mostly
 * against small local HTTP servers that give canned answers and record what they were asked.
 * Project files live in folders made for each test, so edits can be read back from disk. The last
 * test turns this around: it starts the real service and sends it requests that it must refuse.
 * Servers close and stubbed environment variables are restored when a test ends, so tests don't
 * depend on each other's leftovers.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { runEngineCli } from './engine'
import { taskError } from './engine-calls'
import { startEngineService } from './engine-service'
import { ContractValidationError } from './lib/contract'
import { HttpError } from './lib/http-security'
import { makeFolder } from './lib/workspace-fixture'

/**
 * Shared by many tests, which spread it into copies instead of changing it. Its id, `film`, is
 * also the folder name in workspace paths such as `projects/film/authoring`.
 */
const project = { id: 'film', name: 'Film', metadata: { width: 1920, height: 1080, fps: 30 } }

// A `QUOBRIX_SERVICE` left over from one test would send the commands of later ones to a service
// that they didn't choose.
afterEach(() => vi.unstubAllEnvs())

/** An engine service that gives these answers and keeps what it was asked. */
async function makeService(answers: Record<string, unknown>, status = 200, work = () => {}) {
  const calls: { method: string; input: Record<string, unknown>; url?: string; authorization?: string }[] = []
  const server = createServer(async (request, response) => {
    const call = JSON.parse(await text(request))
    calls.push({ ...call, url: request.url, authorization: request.headers.authorization })
    // Runs after the request has come in and before the answer leaves, so a test can change files
    // while the command is waiting.
    work()
    // `answers` is either a table by method name or one answer for whatever is asked: if it has no
    // entry for the method, the whole object is sent.
    response.writeHead(status).end(JSON.stringify(answers[call.method] ?? answers))
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  // The extra path is there on purpose: calls are expected at `/v1/call`, so the command has to
  // replace the path of the given address, not append to it.
  return { calls, url: `http://127.0.0.1:${(server.address() as { port: number }).port}/some/path` }
}

/**
 * Fits commands that answer in JSON. Help is plain text and would fail to parse, so help tests
 * call `runEngineCli` themselves.
 */
async function run(...words: string[]) {
  const { text: printed, exitCode } = await runEngineCli(words)
  return { exitCode, output: JSON.parse(printed) }
}

it.each([[], ['help'], ['--help'], ['-h']])('shows the commands for %j', async (...words) => {
  const { text: printed, exitCode } = await runEngineCli(words)
  expect([printed.split('\n')[0], exitCode]).toEqual(['engine <command> [options]', 0])
})

it('shows the help of one command, and refuses that of none', async () => {
  expect((await runEngineCli(['help', 'render'])).text).toMatch(/^engine render <project>/)
  expect((await runEngineCli(['render', '--help'])).text).toMatch(/^engine render <project>/)
  // No command is resolved here, so the answer names the first two words typed, and the third is
  // left out.
  expect(await run('help', 'nonsense', 'words')).toMatchObject({
    exitCode: 2,
    output: { ok: false, command: 'help nonsense', error: { code: 'usage' } },
  })
})

it('shows a layer as stored, from whichever timeline holds it', async () => {
  // The layer and its keyframes sit in a composition while the main timeline is empty, so a search
  // of the main timeline alone would find nothing.
  const keyframes = { itemId: 'inner', properties: [] }
  const beat = { id: 'beat', items: [{ id: 'inner', type: 'text' }], keyframes: [keyframes] }
  const film = JSON.stringify({ ...project, timeline: { items: [], compositions: [beat] } })
  // The project is passed as JSON text in place of a file name.
  const { output } = await run('project', 'inspect', film, '--id', 'inner')
  expect(output).toEqual({
    ok: true,
    command: 'project inspect',
    item: { id: 'inner', type: 'text' },
    keyframes,
  })
  expect(await run('project', 'inspect', film, '--id', 'x')).toMatchObject({
    exitCode: 3,
    output: { error: { message: 'No layer is called “x”.' } },
  })
})

describe('with an engine service', () => {
  it('edits a project file only once the service has answered', async () => {
    const folder = makeFolder({ 'film.json': project })
    const file = join(folder, 'film.json')
    const edited = { ...project, name: 'Edited' }
    const answer = { ok: true, project: edited, applied: 1, results: [{ ok: true, detail: {} }] }
    const service = await makeService({ applyEdits: { ok: true, result: answer } })
    const edit = ['edit', '[{"op":"addText"}]', '--project', file, '--in-place', '--service', service.url]
    // Nothing is expected to answer at this address, so the edit succeeds only if `--service`
    // outranks the variable.
    vi.stubEnv('QUOBRIX_SERVICE', 'http://127.0.0.1:9')
    vi.stubEnv('QUOBRIX_SERVICE_TOKEN', 'secret')
    expect(await run(...edit)).toMatchObject({ exitCode: 0, output: { ok: true, out: file, applied: 1 } })
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject(edited)
    // Compared exactly: the input holds the project as it was before the edit and the operations,
    // nothing else, and the token travels in the header.
    expect(service.calls).toEqual([
      {
        method: 'applyEdits',
        input: { project, ops: [{ op: 'addText' }] },
        url: '/v1/call',
        authorization: 'Bearer secret',
      },
    ])

    // The shape of a refusal by the engine itself: the HTTP call succeeds and the outer `ok` is
    // true, while the inner one is false. Fields beyond code and message, here `issues`, are
    // expected under `details`.
    const refusing = await makeService({
      ok: true,
      result: { ok: false, code: 'invalid_project', message: 'No.', issues: ['a'] },
    })
    // The last word of `edit` is the address of the service, so this repeats the same edit against
    // the refusing one.
    expect(await run(...edit.slice(0, -1), refusing.url)).toEqual({
      exitCode: 6,
      output: {
        ok: false,
        command: 'edit',
        error: { code: 'invalid_project', message: 'No.', details: { issues: ['a'] } },
      },
    })
    // Still the outcome of the first edit: a refused one must leave the file alone.
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject(edited)
  })

  it('never undoes what somebody else has changed during an edit', async () => {
    const file = join(makeFolder({ 'film.json': project }), 'film.json')
    const result = { ok: true, project: { ...project, name: 'Edited' }, applied: 1, results: [] }
    let changes = 0
    // Each request rewrites the file with a new number until `most` is reached; from then on the
    // text stays the same. `most` is declared below, which works because this first runs when a
    // request arrives.
    const changeIt = () => writeFileSync(file, `{"name":"Changed ${Math.min(++changes, most)}"}`)
    let most = Number.POSITIVE_INFINITY
    const { url } = await makeService({ ok: true, result }, 200, changeIt)
    const edit = ['edit', '[{"op":"addText"}]', '--project', file, '--service', url]
    // With no upper bound, every try finds the file changed again, so the command gives up with
    // exit code 4.
    expect(await run(...edit, '--in-place')).toMatchObject({
      exitCode: 4,
      output: { error: { message: expect.stringContaining('was changed by somebody else') } },
    })
    // The file holds the latest foreign change, which shows that no try wrote over it.
    expect(readFileSync(file, 'utf8')).toBe(`{"name":"Changed ${changes}"}`)
    // Writing to another file overwrites nobody's change, so the same interference does no harm
    // here.
    expect(await run(...edit, '--out', join(file, '../copy.json'))).toMatchObject({ exitCode: 0 })

    most = changes + 1 // once more, and the edit is made anew
    // With `changes` at 6, `most` is 7: the first try sees the file go from 6 to 7 and is
    // overtaken. The second reads 7, the service writes 7 again, and the edit goes through, so
    // what counts is the content and not the act of writing.
    expect(await run(...edit, '--in-place')).toMatchObject({ exitCode: 0 })
    expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ name: 'Edited' })
  })

  it('never takes JSON for the name of the file to overwrite', async () => {
    // `--project` takes JSON as well as a file name, but `--in-place` needs a file to write back
    // to.
    const given = ['edit', '[{"op":"addText"}]', '--project', JSON.stringify(project), '--in-place']
    expect(await run(...given)).toMatchObject({ exitCode: 2, output: { error: { code: 'usage' } } })
  })

  it('reports failed checks as an answer, and an invalid project as a failure', async () => {
    const { url } = await makeService({
      verifyProject: { ok: true, result: { passed: false, findings: [{ message: 'See verify_video.' }] } },
      checkProject: { ok: true, result: { valid: false, issues: ['broken'] } },
    })
    const film = JSON.stringify(project)
    // The check itself ran, so `ok` is true, and only exit code 9 and `passed` tell that the film
    // failed it. The finding also shows a tool name, `verify_video`, turned into the command that
    // a user types.
    expect(await run('verify', film, '--service', url)).toEqual({
      exitCode: 9,
      output: {
        ok: true,
        command: 'verify',
        passed: false,
        findings: [{ message: 'See quobrix verify.' }],
      },
    })
    // Here the same kind of negative result is an error: exit code 6, with the whole result under
    // `details`.
    expect(await run('validate', film, '--service', url)).toMatchObject({
      exitCode: 6,
      output: { error: { details: { valid: false, issues: ['broken'] } } },
    })
  })

  it('cleans speech by the pauses and filler words that were asked for', async () => {
    const file = join(makeFolder({ 'film.json': project }), 'film.json')
    const result = { ok: true, project, removed: { fillers: 0, pauses: 2 }, seconds: {}, itemIds: ['a', 'b'] }
    const { calls, url } = await makeService({ ok: true, result })
    const clean = ['speech', 'clean', '--project', file, '--in-place', '--ids', 'a', '--service', url]
    // The option is in seconds and the request in milliseconds: 0.4 becomes 400. The padding of
    // 100 ms is added without being asked for.
    expect(await run(...clean, '--pauses', '0.4')).toMatchObject({
      exitCode: 0,
      output: { out: file, removed: { pauses: 2 }, itemIds: ['a', 'b'] },
    })
    await run(...clean, '--fillers', 'balanced')
    expect(calls.map(({ input }) => input)).toMatchObject([
      { project, itemIds: ['a'], pauses: { minSilenceMs: 400, paddingMs: 100 } },
      { project, itemIds: ['a'], fillers: 'balanced' },
    ])
    // An unknown level is refused with the list of levels that exist.
    expect(await run(...clean, '--fillers', 'all')).toMatchObject({
      exitCode: 2,
      output: { error: { message: '--fillers is conservative, balanced or aggressive.' } },
    })
    // Neither pauses nor fillers were named, so there is nothing to clean, and that counts as
    // wrong usage.
    expect(await run(...clean)).toMatchObject({ exitCode: 2 })
  })

  // The last column is the track that the service should be asked for. A new track “Bed” becomes
  // the existing one, because the project has an audio track of that name; “Song” has no namesake
  // and stays new. An existing track is passed on by its id, even one that this project doesn't
  // hold.
  it.each([
    ['place_audio', { type: 'existing', trackId: 'x' }, 'placeAudio', { type: 'existing', trackId: 'x' }],
    ['fit_music', { type: 'new', name: 'Bed' }, 'fitMusic', { type: 'existing', trackId: 'bed' }],
    ['fit_music', { type: 'new', name: 'Song' }, 'fitMusic', { type: 'new', name: 'Song' }],
  ])('runs %s with its arguments, on the track %j', async (tool, target, method, placedOn) => {
    const film = { ...project, timeline: { tracks: [{ id: 'bed', kind: 'audio', name: 'Bed' }], items: [] } }
    const file = join(makeFolder({ 'film.json': film }), 'film.json')
    const result = { ok: true, project: film, summary: 'Placed.', receipt: {}, files: [] }
    const { calls, url } = await makeService({ ok: true, result })
    const args = JSON.stringify({ markers: 'none', target })
    const words = ['tool', tool, args, '--project', file, '--in-place', '--service', url]
    expect(await run(...words)).toMatchObject({ exitCode: 0, output: { out: file, summary: 'Placed.' } })
    expect(calls).toMatchObject([{ method, input: { args: { markers: 'none', target: placedOn } } }])
  })

  it('hands a tool the files that it reads, and keeps those that it writes', async () => {
    // The project lies outside the library, so its own `authoring` folder and the library's `app`
    // folder are two separate sources. `notes.txt` lies beside the project and must not be sent.
    const folder = makeFolder({
      'film.json': project,
      'authoring/card.css': 'red',
      'notes.txt': 'private',
      'library/app/blueprints.json': [],
    })
    // Two destinations under the same project prefix: the `authoring` file belongs beside the
    // project file, the `graphics` file in the library.
    const written = [
      { path: ['projects', 'film', 'authoring', 'shot-log.json'], base64: btoa('log') },
      { path: ['projects', 'film', 'graphics', 'content', 'a.css'], base64: btoa('css') },
    ]
    const { calls, url } = await makeService({ ok: true, result: { ok: true, project, written } })
    const place = [
      '--project',
      join(folder, 'film.json'),
      '--in-place',
      '--workspace',
      join(folder, 'library'),
    ]
    await run('tool', 'create_graphic', '{}', ...place, '--service', url)
    const sent = calls[0]!.input.workspaceFiles as { path: string[] }[]
    // The order counts as well: files of the project come first, under the path they would have in
    // a library, then those of the library.
    expect(sent.map(({ path }) => path.join('/'))).toEqual([
      'projects/film/authoring/card.css',
      'app/blueprints.json',
    ])
    // The prefix `projects/film` is dropped for this file, since the folder of `film.json` stands
    // in for it.
    expect(readFileSync(join(folder, 'authoring/shot-log.json'), 'utf8')).toBe('log')
    expect(readFileSync(join(folder, 'library/projects/film/graphics/content/a.css'), 'utf8')).toBe('css')
  })

  it('puts whole ids in the place of those that reads print', async () => {
    // The ids differ from their first characters on, so a short beginning such as `c0ffee` points
    // to one layer.
    const items = ['c0ffee00-1111', 'beef0000-2222'].map((id) => ({ id, type: 'text', from: 0 }))
    const film = { ...project, timeline: { tracks: [], items } }
    const file = join(makeFolder({ 'film.json': film }), 'film.json')
    const { calls, url } = await makeService({ ok: true, result: { applied: 1, project: film } })
    const ops = '[{"op":"removeItems","ids":["c0ffee"]}]'
    await run('edit', ops, '--project', file, '--in-place', '--service', url)
    // The beginning is completed before the request leaves; the service gets whole ids.
    expect(calls[0]!.input.ops).toEqual([{ op: 'removeItems', ids: ['c0ffee00-1111'] }])
    // No service is passed: this command reads the file itself and completes ids in the same way.
    expect(await run('project', 'inspect', file, '--id', 'beef00')).toMatchObject({
      output: { item: { id: 'beef0000-2222' } },
    })
  })

  it('tells new pictures from old ones', async () => {
    const folder = makeFolder()
    // Folder `a` doesn't exist yet, so the first look has to create it.
    const out = join(folder, 'a', 'look.png')
    // Starts a service for each picture, because a service made here keeps giving the same answer.
    const look = async (bytes: string) => {
      const png = `data:image/png;base64,${Buffer.from(bytes).toString('base64')}`
      const { url } = await makeService({ ok: true, result: { png, frame: 0 } })
      return (await run('look', JSON.stringify(project), '--out', out, '--service', url)).output
    }
    // With no earlier file at `out` there is nothing to compare, so neither `unchanged` nor
    // `replaced` is told.
    expect(await look('one')).toEqual({
      ok: true,
      command: 'look',
      out,
      frame: 0,
      digest: expect.stringMatching(/^[0-9a-f]{12}$/),
    })
    expect(await look('one')).toMatchObject({ unchanged: true })
    // The file is overwritten all the same; `replaced` warns that the picture under this name is
    // no longer the one seen before.
    expect(await look('two')).toMatchObject({ replaced: expect.stringContaining('A different picture') })
    expect(readFileSync(out, 'utf8')).toBe('two')
  })

  // Exit codes by kind of mistake: 2 for options that are missing or don't fit together, 3 for a
  // file that isn't there, 4 for values that can't be used. The `package.json` row relies on the
  // tests running in a folder that has one.
  it.each([
    [['import', 'a.mp4'], 2, 'engine import runs locally; drop --service.'],
    [['render', '{}', '--out', 'a.mp4'], 2, 'engine render runs locally; drop --service.'],
    [['transcribe', 'asset'], 2, 'Pass --workspace.'],
    [['look', '{}', '--layout', '--out', 'a.png'], 2, 'This look does not take --out: '],
    [['look', '{}', '--count', '3', '--width', '9', '--out', 'a.png'], 2, 'does not take --width: '],
    [['look', '{}', '--frame', '3', '--at', '9', '--out', 'a.png'], 2, 'Pass --frame or --at, not both.'],
    [['look', '{}'], 2, 'Pass --out.'],
    [['look', '{}', '--width', '0', '--out', 'a.png'], 4, 'width'],
    [['bounds', '{}', '--frame', '1.5'], 4, 'frame'],
    [['project', 'create', '--fps', '500'], 4, 'fps'],
    [['project', 'create', '--out', 'package.json'], 4, 'package.json exists already'],
    [['compare', '{}', '--reference', 'a.gif'], 4, 'Reference must be a PNG, JPEG or WebP file.'],
    [['compare', '{}'], 2, 'Pass --reference <image> or --layer <id>.'],
    [
      ['music', 'make', '--style', 'ambient', '--duration', '9', '--track', 'x'],
      2,
      '--track and --project fit one',
    ],
    [['verify', '{}', '--video', 'none.mp4'], 3, 'Video not found: none.mp4'],
    [['source', '[]'], 4, 'it has to be a JSON object'],
    [['source', '{}', '--history'], 2, 'A project file keeps no undo steps'],
  ])('answers %j with exit %d', async (words, exitCode, message) => {
    // Nothing is expected to listen there, and a call that got this far would end with exit code
    // 8. The codes in the table therefore show that the mistake is found before the service is
    // asked.
    const answer = await run(...words, '--service', 'http://127.0.0.1:9')
    expect(answer.output.error.message).toContain(message)
    expect(answer.exitCode).toBe(exitCode)
  })

  it('tells a service that fails from one that is not there', async () => {
    // The service answered with a failure of its own: exit code 7, with the fields beside the
    // message kept as details.
    const failing = await makeService({ ok: false, error: { message: 'Too busy.', retry: 3 } }, 500)
    expect(await run('source', '{}', '--service', failing.url)).toMatchObject({
      exitCode: 7,
      output: { error: { message: 'Too busy.', details: { retry: 3 } } },
    })
    // A body without a message, as a proxy might send, leaves just the status to tell.
    const silent = await makeService({}, 502)
    const { output } = await run('source', '{}', '--service', silent.url)
    expect(output.error.message).toBe('The service answered 502.')
    // A refused token gives the same code as a service that can't be reached, 8: either way the
    // connection has to be set up differently.
    const wary = await makeService({ error: { message: 'Which token?' } }, 401)
    expect(await run('source', '{}', '--service', wary.url)).toMatchObject({ exitCode: 8 })
    // Here the request is at fault, so it shares code 4 with other invalid input.
    const strict = await makeService({ error: { message: 'Too large.' } }, 413)
    expect(await run('source', '{}', '--service', strict.url)).toMatchObject({ exitCode: 4 })
    expect(await run('source', '{}', '--service', 'http://127.0.0.1:9')).toMatchObject({
      exitCode: 8,
      output: { error: { message: expect.stringMatching(/^No headless service at http:\/\/127.0.0.1:9: /) } },
    })
  })
})

// Errors come from several sources, so they are told apart by different marks: the HTTP status,
// the class, the `code` of a file system error, or the `name`. The last row is a bare string,
// which has none of these.
it.each([
  [new HttpError(415, 'UNSUPPORTED_MEDIA_TYPE', 'no'), 'invalid_input'],
  [new HttpError(500, 'BROKEN', 'no'), 'engine_failed'],
  [new ContractValidationError([{ path: 'fps', message: 'no', code: 'custom' }]), 'invalid_input'],
  [Object.assign(new Error('no'), { code: 'ENOENT' }), 'not_found'],
  [Object.assign(new Error('no'), { name: 'MissingMediaError' }), 'not_found'],
  ['no', 'engine_failed'],
])('takes %s for %s', (error, code) => {
  // The original text has to survive the mapping, also when it was not an `Error` that was thrown.
  expect(taskError(error)).toMatchObject({ code, message: expect.stringMatching(/\bno\b/) })
})

it('serves engines of this machine only, and only those that know the token', async () => {
  // A queue of no length: each call starts at once, since none of these requests is meant to reach
  // the engine.
  const enqueue = <T>(task: () => Promise<T>) => task()
  const service = await startEngineService({ token: 'secret', options: {}, enqueue })
  onTestFinished(service.close)
  const ask = async (headers: Record<string, string>, body = '{"method":"nonsense"}', path = '/v1/call') => {
    // Headers given by a test come last, so they can replace the valid token.
    const request = { method: 'POST', body, headers: { authorization: 'Bearer secret', ...headers } }
    return (await fetch(new URL(path, service.url), request)).status
  }
  const json = { 'content-type': 'application/json' }
  // This caller passes every check of its headers; 400 is about the body, whose method doesn't
  // exist.
  expect(await ask(json)).toBe(400)
  expect(await ask(json, '{')).toBe(400)
  // From here on each request breaks one rule and keeps the others, so its status points to a
  // single check.
  expect(await ask(json, '{}', '/v1/other')).toBe(404)
  expect(await ask({ ...json, authorization: 'Bearer guess' })).toBe(401)
  expect(await ask({ ...json, origin: 'https://example.com' })).toBe(403)
  expect(await ask({ 'content-type': 'text/plain' })).toBe(415)
})
