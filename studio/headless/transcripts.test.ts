/*
 * Runs the transcribe and captions commands through the real command line, with everything outside
 * it replaced. One small script plays the audio programs and logs each call, and local HTTP
 * servers play the engine and the hosted service. beforeEach builds a fresh library folder and
 * points the environment at the script; run then starts a command against it and collects what was
 * sent to composeTranscript. The tests compare that collection, the logged calls and the printed
 * JSON. Two tables check on their own how tokens become words and how model files are named.
 */
import { chmodSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { runEngineCli } from './engine'
import { whisperModelName, whisperWords } from './lib/heard-speech'
import { readStoredTranscript } from './lib/workspace'
import { makeFolder } from './lib/workspace-fixture'

/**
 * Offsets are milliseconds, while the words made from them are in seconds.
 */
const token = (text: string, from: number, to: number) => ({ text, offsets: { from, to } })
/**
 * Comes out as the single word "Hello" from 0 to 0.5 seconds: the marker is dropped and the two
 * pieces are joined.
 */
const HEARD = {
  transcription: [{ tokens: [token('[_BEG_]', 0, 0), token(' Hel', 0, 300), token('lo', 300, 500)] }],
  result: { language: 'en' },
}

/** Stands in for ffmpeg, ffprobe and whisper.cpp: it writes what it was called with, and what they would. */
const PROGRAM = `#!${process.execPath}
const { appendFileSync, writeFileSync } = require('node:fs')
const args = process.argv.slice(2)
appendFileSync(__dirname + '/calls', JSON.stringify([args, Object.keys(process.env)]) + '\\n')
if (args.includes('-ojf')) writeFileSync(args[args.indexOf('-of') + 1] + '.json', ${JSON.stringify(JSON.stringify(HEARD))})
else if (args.includes('format=duration')) console.log('2.5')
else writeFileSync(args.at(-1), 'sound')
`

/**
 * What the fake engine answers, whatever words it was sent. Its one segment with one word is where
 * the summary's count of 1 comes from.
 */
const transcript = (mediaId: string) => ({
  schemaVersion: 1,
  kind: 'transcript',
  mediaId,
  service: 'local',
  model: 'whisper-base',
  params: {},
  data: { language: 'en', segments: [{ text: 'Hello', start: 0, end: 0.5, words: [{ text: 'Hello' }] }] },
})

/**
 * Each answer carries a location header, which matters for the redirect test: there a client that
 * followed redirects would have somewhere to go.
 */
async function serve(answer: (request: IncomingMessage, body: string) => { status?: number; body: object }) {
  const server = createServer(async (request, response) => {
    const { status = 200, body } = answer(request, String(await buffer(request)))
    response.writeHead(status, { location: '/elsewhere' }).end(JSON.stringify(body))
  })
  // Port 0 lets the system pick a free one, so servers of several tests never clash.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => void server.close())
  return `http://127.0.0.1:${(server.address() as { port: number }).port}`
}

let folder: string
let composed: Record<string, unknown>[]

/**
 * Plays the engine service for one command. It answers composeTranscript with the fixed transcript
 * and any other method as an edit that touched each named clip, leaving the project as it was.
 */
async function run(...words: string[]) {
  const service = await serve((_, body) => {
    const { method, input } = JSON.parse(body)
    if (method === 'composeTranscript') composed.push(input)
    const result =
      method === 'composeTranscript'
        ? { ok: true, transcript: transcript(input.mediaId) }
        : { ok: true, project: input.project, updatedClipCount: input.itemIds.length }
    return { body: { ok: true, result } }
  })
  const { text, exitCode } = await runEngineCli([...words, '--workspace', folder, '--service', service])
  return { exitCode, ...JSON.parse(text) }
}
/**
 * One entry per program start, in order: its arguments, then the names of the environment
 * variables it could see.
 */
const calls = () =>
  readFileSync(join(folder, 'calls'), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

beforeEach(() => {
  composed = []
  // Both media share this record; the mute one overrides the codec with undefined, which is what
  // makes it count as silent.
  const medium = { fileName: 'talk.mp4', mimeType: 'video/mp4', audioCodec: 'aac' }
  folder = makeFolder({
    program: PROGRAM,
    'media/talk/talk.mp4': 'film',
    'media/talk/metadata.json': { id: 'talk', ...medium },
    'media/mute/mute.mp4': 'film',
    'media/mute/metadata.json': { id: 'mute', ...medium, fileName: 'mute.mp4', audioCodec: undefined },
  })
  const program = join(folder, 'program')
  // Without the execute bit the script could not be started as a program.
  chmodSync(program, 0o755)
  // One script serves all three names and tells by its arguments which of them it has to play.
  for (const name of ['QUOBRIX_FFMPEG', 'QUOBRIX_FFPROBE', 'QUOBRIX_WHISPER_CPP']) vi.stubEnv(name, program)
  vi.stubEnv('QUOBRIX_WHISPER_MODEL', 'ggml-small.bin')
  vi.stubEnv('QUOBRIX_API_URL', '')
  vi.stubEnv('QUOBRIX_SESSION_COOKIE', '')
})
afterEach(() => vi.unstubAllEnvs())

// In the first row the comma joins "Hello" but its 500 ms do not, so the word ends at 10.4 and not
// 10.9. In the second the tokens have no length: "a" lasts until "b" starts, "b" gets 0.02 s
// although "c" starts after 0.01, and the last one gets 0.12. Markers and blanks alone give no
// words. The offset of 10 seconds is added throughout.
it.each([
  [
    [token(' Hel', 0, 200), token('lo', 200, 400), token(',', 400, 900), token(' world', 900, 1000)],
    [
      ['Hello,', 10, 10.4],
      ['world', 10.9, 11],
    ],
  ],
  [
    [token(' a', 3000, 3000), token(' b', 3050, 3050), token(' c', 3060, 3060)],
    [
      ['a', 13, 13.05],
      ['b', 13.05, 13.07],
      ['c', 13.06, 13.18],
    ],
  ],
  [[token('[_TT_50]', 0, 0), token(' ', 0, 9)], []],
])('joins tokens to words: %j', (tokens, words) => {
  const heard = whisperWords({ transcription: [{ tokens }] }, 10)
  expect(heard.map(({ text, start, end }) => [text, start, end])).toEqual(words)
})

// The size is found in any letter case and with a path or suffix around it; a name without a known
// size counts as base.
it.each([
  ['/a/GGML-Large-v3.bin', 'whisper-large'],
  ['tiny.en', 'whisper-tiny'],
  ['other', 'whisper-base'],
])('the model file %s is kept as %s', (file, name) => expect(whisperModelName(file)).toBe(name))

it('hears a medium once, with the programs of the person, and captions its clips', async () => {
  vi.stubEnv('QUOBRIX_TOKEN', 'secret')
  // The range starts at 12.5 and lasts 7.5 seconds, the -ss and -t checked below. The word heard
  // at 0 to 0.5 is therefore expected at 12.5 to 13, in the time of the whole medium.
  const made = await run('transcribe', 'talk', '--source-range', '{"startSeconds":12.5,"endSeconds":20}')
  expect(made).toMatchObject({ ok: true, assetId: 'talk', words: 1, engine: 'whisper' })
  expect(composed).toEqual([
    {
      mediaId: 'talk',
      engine: 'whisper-cpp',
      model: 'whisper-small',
      language: 'en',
      sourceRange: { start: 12.5, end: 20 },
      words: [{ text: 'Hello', start: 12.5, end: 13 }],
    },
  ])
  expect(readStoredTranscript(folder, 'talk')).toMatchObject({ mediaId: 'talk' })
  const [[sound, variables], [whisper]] = calls()
  expect(sound.slice(0, 7)).toEqual(['-v', 'error', '-y', '-ss', '12.5', '-t', '7.5'])
  expect(whisper).toEqual(expect.arrayContaining(['-m', 'ggml-small.bin', '-l', 'auto']))
  // The programs must not inherit the token from the environment.
  expect(variables).not.toContain('QUOBRIX_TOKEN')

  // Two clips of one medium, which already has a transcript: a single cached summary is expected,
  // and composed stays at one entry. Just --refresh makes a second.
  const items = ['a', 'b'].map((id) => ({ id, type: 'video', mediaId: 'talk' }))
  const project = JSON.stringify({ id: 'film', timeline: { items } })
  const out = join(folder, 'out.json')
  const captioned = await run('captions', '--project', project, '--ids', 'a,b', '--out', out)
  expect(captioned).toMatchObject({ updatedClipCount: 2, transcripts: [{ assetId: 'talk', cached: true }] })
  expect(composed).toHaveLength(1)
  await run('transcribe', 'talk', '--refresh')
  expect(composed).toHaveLength(2)
})

it('asks the hosted service when the account is set up, and shows the cookie to nobody else', async () => {
  const asked: [string | undefined, string | undefined][] = []
  // Used up one per request: the job is queued first, so the command has to ask again under its id
  // before it gets the words.
  const statuses = ['queued', 'completed']
  const api = await serve(({ url, headers }) => {
    // The idempotency key is replaced by a fixed word so that the address can be compared.
    asked.push([url?.replace(/idempotencyKey=[\w-]+/, 'key'), headers.cookie])
    const result = { words: [{ text: 'Hi', start: 1500, stop: 1800 }], detectedLanguage: 'de' }
    return { body: { id: 'job', status: statuses.shift(), result, creditsCharged: 2 } }
  })
  vi.stubEnv('QUOBRIX_API_URL', `${api}/`)
  vi.stubEnv('QUOBRIX_SESSION_COOKIE', 'session=1')
  const made = await run('transcribe', 'talk')
  expect(made).toMatchObject({ ok: true, engine: 'hosted', credits: 2 })
  expect(composed[0]).toMatchObject({
    engine: 'quobrix-cloud',
    language: 'de',
    words: [{ start: 1.5, end: 1.8 }],
  })
  expect(asked).toEqual([
    ['/api/captions?key&durationSeconds=2.5&outputMode=native', 'session=1'],
    ['/api/captions/job', 'session=1'],
  ])
  // The sound is still prepared by local programs, and none of them may see the cookie.
  expect(calls().flatMap(([, variables]) => variables)).not.toContain('QUOBRIX_SESSION_COOKIE')

  // A redirect is reported as a failure and not followed. --refresh is needed here, as the stored
  // transcript would otherwise answer without a request.
  vi.stubEnv('QUOBRIX_API_URL', await serve(() => ({ status: 302, body: {} })))
  expect((await run('transcribe', 'talk', '--refresh')).error.message).toBe('The service answered 302.')
  vi.stubEnv('QUOBRIX_API_URL', 'http://example.test')
  expect((await run('transcribe', 'talk', '--refresh')).error.message).toContain('https://')
})

// Exit codes follow the kind of error: 2 for wrong usage, 3 for something not found, 4 for input
// or setup that cannot work.
it.each([
  [['transcribe', 'gone'], 3, 'No media “gone” in the workspace library.'],
  [['transcribe', 'mute'], 4, 'mute.mp4 has no sound to transcribe.'],
  [['transcribe', 'talk', '--engine', 'other'], 2, '--engine is auto, hosted or whisper.'],
  [['transcribe', 'talk', '--engine', 'hosted'], 4, 'Hosted transcription is not set up. For Quobrix'],
  [['captions', '--project', '{}', '--out', 'x.json'], 2, 'Pass --ids <clip ids>.'],
])('answers %j with exit %d', async (words, exitCode, message) => {
  const answer = await run(...words)
  expect(answer.error.message).toContain(message)
  expect(answer.exitCode).toBe(exitCode)
})

it('says how to set an engine up when there is none', async () => {
  vi.stubEnv('QUOBRIX_WHISPER_MODEL', '')
  const { error } = await run('transcribe', 'talk')
  expect(error.message).toMatch(
    /^No transcription engine is available\. For a local .* caption credits\. Or .* --from words\.json;/,
  )
})
