/*
 * Runs the Codex client through a whole host, with a script in the place of the Codex executable.
 * One test replays a recorded exchange, one writes down the arguments and messages that the
 * program gets, and one sends words to a turn that hangs. A test that changes the script does so
 * before its run, because the run is what starts it.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'
import { startStandInHost } from '../../stand-in-fixture'

/** Says what a real Codex said, as long as it hears what that one heard. */
const REPLAY = `#!${process.execPath}
const { readFileSync } = require('node:fs')
const { createInterface } = require('node:readline')
const recorded = readFileSync(FILE, 'utf8').replaceAll('/folder', __dirname).trimEnd().split('\\n')
const turn = recorded.map((line) => JSON.parse(line))
const shapeOf = ({ id, method, params, result }) =>
  JSON.stringify([id, method, Object.keys(params ?? {}), Object.keys(result ?? {})])
createInterface({ input: process.stdin }).on('line', (line) => {
  const { client } = turn.shift()
  if (shapeOf(client) !== shapeOf(JSON.parse(line))) {
    process.stderr.write('Expected ' + shapeOf(client) + ', heard ' + line)
    process.exit(1)
  }
  while (turn[0]?.codex) process.stdout.write(JSON.stringify(turn.shift().codex) + '\\n')
})
`

it('understands a turn of the real Codex', async () => {
  const studio = await startStandInHost()
  const file = fileURLToPath(new URL('recorded-turn.jsonl', import.meta.url))
  // Only the first FILE is replaced, which is the argument of readFileSync, and JSON quotes the
  // path as a string literal. The script compares ids, methods and the names of fields, not their
  // values: another prompt passes, a renamed field ends the process with code 1.
  writeFileSync(studio.executable, REPLAY.replace('FILE', JSON.stringify(file)))
  const request = studio.request('Save the film', { modelId: 'gpt-5.5', reasoningEffort: 'low' })
  expect(await studio.run(request)).toMatchObject({ status: 'completed' })

  // Events that give an empty list vanish here, so unfinished text and other types don't disturb
  // the order below.
  const told = studio.events.flatMap((event) => {
    if (event.type === 'runtime') return `${event.title} ${event.status}: ${event.message}`
    if (event.type === 'tool') return event.call.tool
    if (event.type === 'text') return event.final ? event.text : []
    return event.type === 'plan' ? `${event.steps[0]?.title} ${event.steps[0]?.status}` : []
  })
  // The order counts: the change in authoring completes without request_agent_access, while
  // project.json and the rm command have it between running and completed.
  expect(told).toEqual([
    'read_project',
    'I look at the film first.',
    'List files running: ls',
    'List files completed: ls',
    'Save in_progress',
    'save_project',
    'File changes running: authoring/title.svg',
    'File changes completed: authoring/title.svg',
    'File changes running: project.json',
    'request_agent_access',
    'File changes completed: project.json',
    'Command running: rm project.json',
    'request_agent_access',
    'Command completed: rm project.json',
    'The film is saved.',
  ])
})

it.each([
  ['auto-edit', { permissions: 'quobrix', approvalPolicy: 'on-request' }],
  ['full-access', { sandbox: 'danger-full-access', approvalPolicy: 'never' }],
] as const)('starts Codex in the mode %s with the rights of that mode', async (approvalMode, rights) => {
  const studio = await startStandInHost()
  const log = join(dirname(studio.executable), 'heard.jsonl')
  const note = `
const { appendFileSync } = require('node:fs')
appendFileSync(${JSON.stringify(log)}, JSON.stringify({ method: 'argv', params: process.argv }) + '\\n')
process.stdin.on('data', (data) => appendFileSync(${JSON.stringify(log)}, data))
`
  // The note goes in at the first line break, right behind the shebang line, so it listens before
  // the script's own code runs. The arguments are logged in the shape of a message, and one parser
  // reads both.
  writeFileSync(studio.executable, readFileSync(studio.executable, 'utf8').replace('\n', note))
  await studio.run(studio.request('pid', { approvalMode }))
  const heard = readFileSync(log, 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))
  const paramsOf = (method: string) => heard.findLast((message) => message.method === method).params
  expect(paramsOf('thread/start')).toMatchObject(rights)
  // Of the project it may write what belongs to agents, and read the rest.
  const words = heard.flatMap(({ method, params }) => (method === 'argv' ? params : []))
  const profile = words.find((word: string) => word.startsWith('permissions.quobrix='))
  expect(profile).toMatch(/film\/authoring"="write"/)
  expect(profile).toMatch(/film"="read"/)
})

it('goes on with words that came too late for the turn', async () => {
  const studio = await startStandInHost()
  const request = studio.request('hang')
  await studio.host.handle({ op: 'start', request })
  // This stage is noted once turn/start is answered. Before that there is no turn id to steer.
  await studio.until((event) => event.type === 'timing' && event.stage === 'submitted')
  const { runId } = request
  expect(await studio.host.handle({ op: 'steer', runId, text: 'pid' })).toMatchObject({ accepted: true })
  // Digits alone are the answer to "pid", not to "hang": the words got a turn of their own within
  // the same run.
  expect(await studio.end(runId)).toMatchObject({ status: 'completed', said: expect.stringMatching(/^\d+$/) })
})
