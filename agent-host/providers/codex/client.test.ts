import { writeFileSync } from 'node:fs'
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
  writeFileSync(studio.executable, REPLAY.replace('FILE', JSON.stringify(file)))
  const request = studio.request('Save the film', { modelId: 'gpt-5.5', reasoningEffort: 'low' })
  expect(await studio.run(request)).toMatchObject({ status: 'completed' })

  const told = studio.events.flatMap((event) => {
    if (event.type === 'runtime') return `${event.title} ${event.status}: ${event.message}`
    if (event.type === 'tool') return event.call.tool
    if (event.type === 'text') return event.final ? event.text : []
    return event.type === 'plan' ? `${event.steps[0]?.title} ${event.steps[0]?.status}` : []
  })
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

it('goes on with words that came too late for the turn', async () => {
  const studio = await startStandInHost()
  const request = studio.request('hang')
  await studio.host.handle({ op: 'start', request })
  await studio.until((event) => event.type === 'timing' && event.stage === 'submitted')
  const { runId } = request
  expect(await studio.host.handle({ op: 'steer', runId, text: 'pid' })).toMatchObject({ accepted: true })
  expect(await studio.end(runId)).toMatchObject({ status: 'completed', said: expect.stringMatching(/^\d+$/) })
})
