/*
 * Checks how the words of a command line become a command's input, using commands from the real
 * catalogue and a host that reads from a map instead of a disk. The parse helper looks up the
 * command, then passes the words left over to parseFlags. The tables cover accepted and refused
 * lines, and the last tests call takeSequence, commandFlags and schemaKinds directly.
 */
import { expect, it } from 'vitest'
import { findCommand } from './catalogue'
import { commandFlags, parseFlags, schemaKinds, takeSequence } from './flags'
import { UsageError } from './host'

/**
 * The story is broken JSON on purpose: a text field must return it unchanged, while --args must
 * refuse it.
 */
const files = new Map([
  ['story.txt', '{not JSON'],
  ['args.json', '{"itemId":"a","frames":3}'],
])

/**
 * The error's wording matters, as a later test expects it at the start of the message.
 */
const host = {
  readFile: async (path: string) => {
    const text = files.get(path)
    if (text === undefined) throw new Error(`No file ${path}.`)
    return text
  },
}

/**
 * A string is split at each space, so a line whose value contains a space has to be given as a
 * list of words.
 */
async function parse(line: string | string[]) {
  const found = findCommand(typeof line === 'string' ? line.split(' ') : line)!
  return parseFlags(found.command, found.rest, host)
}

// The two --args cases differ in order: whichever comes later sets itemId.
it.each<[string | string[], Record<string, unknown>]>([
  ['clip trim --item-id=a=b --frames 1e1', { itemId: 'a=b', frames: 10 }],
  ['clip trim --itemId a --revision 7', { itemId: 'a', expectedRevision: 7 }],
  ['clip trim --expected-revision 7 --item-id 12', { itemId: '12', expectedRevision: 7 }],
  ['clip trim --args @args.json --item-id b', { itemId: 'b', frames: 3 }],
  ['clip trim --item-id b --args {"itemId":"a"}', { itemId: 'a' }],
  ['caption follow --behind --smoothing 0.5', { behind: true, smoothing: 0.5 }],
  ['caption follow --behind', { behind: true }],
  ['caption follow --behind=false --stop no', { behind: false, stop: 'no' }],
  ['look strip --frames 1,,x,0x10', { frames: [1, '', 'x', 16] }],
  ['matte box --box 0,0,0.5,1', { box: [0, 0, 0.5, 1] }],
  [['project', 'select', '--item-ids', 'a, b'], { itemIds: ['a', 'b'] }],
  [
    ['clip', 'parent', '--item-ids', '["a"]', '--parent-item-id', 'null'],
    { itemIds: ['a'], parentItemId: null },
  ],
  ['text update --text null', { text: 'null' }],
  ['text update --text --stop', { text: '--stop' }],
  ['text update --text @story.txt', { text: '{not JSON' }],
  ['project canvas --fps 29.97 --background-color #ffffff', { fps: 29.97, backgroundColor: '#ffffff' }],
])('reads %j', async (line, input) => {
  expect(await parse(line)).toEqual(input)
})

// The case of 100 digits expects the quoted text cut to 80 characters, the bracket and 79 digits.
// The --constructor case makes sure that names which plain objects inherit do not pass as fields.
it.each([
  ['clip trim a', 'Unexpected "a": every value goes after its --flag.'],
  ['clip trim --item-id', '--item-id needs a value.'],
  ['clip trim --args', '--args takes JSON or @file.json.'],
  ['clip trim --args [1]', '--args takes a JSON object of the command’s fields.'],
  ['clip trim --args @story.txt', '@story.txt is not valid JSON.'],
  [`look strip --frames [${'1'.repeat(100)}`, `[${'1'.repeat(79)} is not valid JSON.`],
  [
    'clip trim --fr 1',
    'quobrix clip trim has no --fr. Did you mean --frames? quobrix clip trim --help lists its flags.',
  ],
  ['clip trim --type x', 'quobrix clip trim has no --type. quobrix clip trim --help lists its flags.'],
  [
    'clip trim --constructor x',
    'quobrix clip trim has no --constructor. quobrix clip trim --help lists its flags.',
  ],
])('refuses %s', async (line, message) => {
  await expect(parse(line)).rejects.toThrow(new UsageError(message))
})

it('tells how to pass a text that begins with "@"', async () => {
  // The dot does not match a line break, so the hint has to stand on the second line.
  await expect(parse('text update --text @quobrix')).rejects.toThrow(/^No file quobrix\.\n.*--args/)
})

it('takes the timeline out of the words', () => {
  expect(takeSequence(['--sequence=a', 'clip', '--sequence', 'Main', 'list'])).toEqual({
    rest: ['clip', 'list'],
    sequence: 'Main',
  })
  expect(takeSequence(['clip'])).toEqual({ rest: ['clip'] })
  // Missing, empty, blank, and another flag in place of the value.
  for (const words of [['--sequence'], ['--sequence='], ['--sequence', ' '], ['--sequence', '--x']]) {
    expect(() => takeSequence(words)).toThrow('--sequence takes Main or a sequence’s name or ID')
  }
})

it('names the flags of a command', () => {
  const flags = ['item-id', 'edge', 'frames', 'ripple', 'revision', 'summary', 'args', 'help', 'sequence']
  expect(commandFlags(findCommand(['clip', 'trim'])!.command)).toEqual(flags)
})

it('splits a node into alternatives of one type each', () => {
  const kinds = schemaKinds({
    anyOf: [{ oneOf: [{ type: 'number' }, { type: ['string', 'null'] }] }, { type: 'array' }],
  })
  expect(kinds.map(({ type }) => type)).toEqual(['number', 'string', 'null', 'array'])
})
