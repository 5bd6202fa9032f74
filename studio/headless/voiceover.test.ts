/*
 * Runs the generate command through the real command line with the voice engines and the import
 * replaced. A small script plays Piper and writes what it was given as its sound file; a local
 * HTTP server plays the hosted service. The mocked import reads each finished file into imported,
 * so the tests can see which sound would have reached the library and under what name. beforeEach
 * empties that list and sets Piper up as the engine, and single tests change the environment from
 * there.
 */
import { chmodSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { basename, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { runEngineCli } from './engine'
import { importMedia } from './imports'
import { CliError } from './lib/cli-error'
import { makeFolder } from './lib/workspace-fixture'

// What comes into the library is probed by a browser.
vi.mock('./imports', () => ({ importMedia: vi.fn(), importFile: vi.fn() }))

const imported: { name: string; bytes: string; attribution: unknown }[] = []
/**
 * The text is also the form in which the script of several lines must reach Piper in the first
 * test.
 */
const GENERATE = ['generate', '--text', 'Guten Tag – “Grüße”', '--voice-id', 'ada']

/** Stands in for Piper: the sound holds the script and the names of what it knows of its surroundings. */
const PROGRAM = `#!${process.execPath}
const { readFileSync, writeFileSync } = require('node:fs')
const script = readFileSync(0, 'utf8')
if (script === 'unreadable') { console.error('x'.repeat(500) + ' no voice '); process.exit(3) }
const args = process.argv.slice(2)
writeFileSync(args[args.indexOf('--output_file') + 1], JSON.stringify([script, args[1], Object.keys(process.env)]))
`

/**
 * The printed JSON and the exit code in one object, so that a test can compare both together.
 */
async function run(...words: string[]) {
  const { text: printed, exitCode } = await runEngineCli([...words, '--workspace', 'library'])
  return { exitCode, ...JSON.parse(printed) }
}

beforeEach(() => {
  // Emptied in place, because the mock and the tests share this one array.
  imported.length = 0
  // The bytes are read during the import itself, so the test does not depend on the sound file
  // still being there after the command.
  vi.mocked(importMedia).mockImplementation(async (file, _options, attribution) => {
    imported.push({ name: basename(file), bytes: readFileSync(file, 'utf8'), attribution })
    return { assetId: 'speech' }
  })
  const program = join(makeFolder({ piper: PROGRAM }), 'piper')
  // The script has to be executable to be started like the real program.
  chmodSync(program, 0o755)
  vi.stubEnv('QUOBRIX_PIPER', program)
  vi.stubEnv('QUOBRIX_PIPER_VOICE', 'voice.onnx')
  vi.stubEnv('QUOBRIX_API_URL', '')
  vi.stubEnv('QUOBRIX_SESSION_COOKIE', '')
})
afterEach(() => vi.unstubAllEnvs())

it('reads a script aloud with Piper, all lines as one, which learns no secret', async () => {
  vi.stubEnv('QUOBRIX_TOKEN', 'secret')
  const operationId = '0b50dc24-5a0c-4a3f-9d2e-1c8f2a7b6c55'
  // The empty line and both breaks must shrink to one space, which makes it equal to GENERATE[2].
  const text = 'Guten Tag –\n\n“Grüße”'
  expect(await run('generate', '--text', text, '--operation-id', operationId)).toEqual({
    ok: true,
    exitCode: 0,
    command: 'generate',
    assetId: 'speech',
    operationId,
    engine: 'piper',
    credits: 0,
    note: 'Read by Piper on this machine: a test voice for evals, not one to deliver.',
  })
  // The default keeps the parsing below from throwing when nothing was imported; the comparison
  // then fails with a readable difference.
  const [{ name, bytes, attribution } = { name: '', bytes: '[]' }] = imported
  // The fake sound is a JSON list: the script from standard input, the value after --model and the
  // names of the environment variables.
  const [script, voice, variables] = JSON.parse(bytes)
  expect([name, script, voice]).toEqual([`voiceover-${operationId}.wav`, GENERATE[2], 'voice.onnx'])
  expect(variables).not.toContain('QUOBRIX_TOKEN')
  expect(attribution).toMatchObject({ provider: 'Quobrix voiceover', sourceId: operationId })
})

it('has the hosted service speak when the account is set up', async () => {
  const asked: object[] = []
  // One answer for each of the four runs below, in this order: a success, a refusal, an outage and
  // a success whose import fails.
  const answers = [
    { status: 200, body: 'sound' },
    { status: 400, body: '{"error":"No such voice."}' },
    { status: 503, body: 'busy' },
    { status: 200, body: 'sound' },
  ]
  const server = createServer(async (request, response) => {
    const { url, headers } = request
    const { cookie, 'idempotency-key': key } = headers
    asked.push({ url, cookie, key, ...JSON.parse(await text(request)) })
    const { status, body } = answers.shift()!
    response.writeHead(status, { 'x-credits-charged': '3' }).end(body)
  })
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  vi.stubEnv('QUOBRIX_API_URL', `http://127.0.0.1:${(server.address() as { port: number }).port}/`)
  vi.stubEnv('QUOBRIX_SESSION_COOKIE', 'session=1')

  const made = await run(...GENERATE)
  expect(made).toMatchObject({ ok: true, engine: 'hosted', credits: 3 })
  // The id printed by the command is the key the service was sent. The exact comparison also
  // proves that neither the id nor the credentials slip into the body.
  expect(asked).toEqual([
    {
      url: '/api/tts',
      cookie: 'session=1',
      key: made.operationId,
      text: GENERATE[2],
      voiceId: 'ada',
      language: 'en',
    },
  ])
  expect(imported[0]?.bytes).toBe('sound')
  // A 400 passes on the message of the service as bad input, exit 4. The body "busy" is not JSON,
  // so a 503 gets the general message and exit 7.
  expect(await run(...GENERATE)).toMatchObject({ exitCode: 4, error: { message: 'No such voice.' } })
  expect(await run(...GENERATE)).toMatchObject({
    exitCode: 7,
    error: { message: 'The speech service answered 503.' },
  })
  // Still the one sound from the first run: a failed request imports nothing, even though its
  // answer has a charge header.
  expect(imported).toHaveLength(1)

  // The speech is already paid for when the import fails, so the error must name the operation id;
  // repeating the command with it uses the same key and is not charged again.
  vi.mocked(importMedia).mockRejectedValueOnce(new CliError('engine_failed', 'No browser.'))
  const { exitCode, error } = await run(...GENERATE)
  const { key } = asked.at(-1) as { key: string }
  expect([exitCode, error.message]).toEqual([7, expect.stringContaining(`--operation-id ${key}`)])
})

// The words are added after GENERATE, so a second --text replaces the first. Piper's output there
// is 500 x and " no voice", 509 characters once trimmed; the last 400 are kept, which leaves 391 x
// before the 9 of the ending.
it.each([
  [['--engine', 'other'], 2, /^--engine is auto, hosted or piper\.$/],
  [['--engine', 'hosted'], 4, /^Hosted voiceover is not set up\. For Quobrix' hosted voiceover set/],
  [['--text', 'unreadable'], 7, /^Piper did not read the script: x{391} no voice$/],
])('answers %j with exit %d', async (words, exitCode, message) => {
  const answer = await run(...GENERATE, ...words)
  expect(answer.error.message).toMatch(message)
  expect(answer.exitCode).toBe(exitCode)
  expect(imported).toEqual([])
})

// The program is still set here, but without a voice model Piper does not count as set up. Asking
// for it by name gives its own instructions, while auto explains the hosted service first.
it.each([
  ['auto', /^Voiceover needs Quobrix' hosted service or, for evals, Piper\. For Quobrix' hosted voiceover/],
  ['piper', /^Piper is not set up\. For evals/],
])('says how to set up a voice for %s', async (engine, message) => {
  vi.stubEnv('QUOBRIX_PIPER_VOICE', '')
  expect((await run(...GENERATE, '--engine', engine)).error.message).toMatch(message)
})
