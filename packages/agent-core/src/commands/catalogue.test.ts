/*
 * Tests the command catalogue from names to tool calls. The first group checks the whole list:
 * unique sorted names, coverage of tools and operations, and agreement between the full list and a
 * command loaded alone. The tables after it follow one command line: words are matched to the
 * longest command name, the remaining words are handed back, and the input becomes the arguments
 * of a tool. The last table checks that tool names in prose are rewritten as commands.
 */
import { describe, expect, it } from 'vitest'
import { toolSchemas } from '../tools/catalogue'
import { capabilityNames, type ToolName } from '../tools/names'
import { tagsOf } from '../wording/schema-tree'
import { commandCall, findCommand, getCommands } from './catalogue'
import { fieldsOfSchema, loadCommand, operationSchemaOf } from './command-record'
import { inCommandWords } from './command-rows'
import { parseToolArgs } from './tool-arguments'

/**
 * First words that no command name may start with.
 */
const OWN_WORDS = ['help', 'search', 'execute', 'docs', 'wait', 'mcp', 'check', 'toolbelt']

describe('the commands', () => {
  const commands = getCommands()

  it('have names of their own, in the order of character codes', () => {
    const names = commands.map(({ name }) => name)
    expect(new Set(names).size).toBe(names.length)
    // Sorts a copy, because sort works in place and would otherwise compare the array with itself.
    expect(names).toEqual([...names].sort())
    expect(names.filter((name) => OWN_WORDS.includes(name.split(' ')[0]!))).toEqual([])
  })

  it('reach every tool but those that only an agent calls, and every operation', () => {
    const reached = new Set(commands.map(({ tool }) => tool))
    // Compared with toEqual, so these must stand in the order of capabilityNames. A new tool
    // without a command fails here until it gets one or is listed.
    const agentTools = ['request_agent_access', 'stage_graphic_source', 'run_script', 'regenerate_recipe']
    expect(capabilityNames.filter((tool) => !reached.has(tool))).toEqual(agentTools)
    for (const tool of reached) {
      const schema = operationSchemaOf(toolSchemas[tool])
      const sent = commands.filter((command) => command.tool === tool).map(({ operation }) => operation)
      // Allows extra entries but no missing ones. A tool without an operation schema has nothing
      // to prove, so it is held against an empty list.
      expect(sent, tool).toEqual(expect.arrayContaining(schema ? tagsOf(schema, 'type') : []))
    }
  })

  it('are the same when their tool is loaded alone', async () => {
    for (const { name, title, schema, effect } of commands) {
      const loaded = (await loadCommand([...name.split(' '), '--flag']))!
      expect(loaded.rest).toEqual(['--flag'])
      expect(loaded.command).toMatchObject({ name, title, effect })
      // Compares field names only, not the schemas themselves.
      expect(Object.keys(fieldsOfSchema(loaded.command.schema))).toEqual(Object.keys(fieldsOfSchema(schema)))
    }
  })

  // The order of the fields counts too, as the key arrays are compared item by item.
  it.each([
    ['clip move', ['type', 'itemId', 'atFrame', 'trackId', 'expectedRevision', 'summary']],
    ['marker clear-range', ['type', 'expectedRevision']],
    ['plan read', ['version', 'versions']],
    ['fetch', ['url', 'audioOnly', 'maxHeight', 'expectedRevision']],
    ['sequence list', ['offset', 'limit']],
    ['depth edit', ['expectedRevision', 'operations']],
  ])('%s takes its own fields', (name, fields) => {
    expect(Object.keys(fieldsOfSchema(commandNamed(name).schema))).toEqual(fields)
  })

  it('name their undo steps within the bound of a summary', () => {
    for (const command of commands.filter(({ operation }) => operation)) {
      const { tool, args } = commandCall(command, { expectedRevision: 0 })
      const checked = parseToolArgs(toolSchemas[tool], args)
      // The call carries little more than a revision, so other fields may well fail their checks;
      // only issues about the summary matter here.
      const wrong = checked.success ? [] : checked.issues.filter(({ path }) => path[0] === 'summary')
      expect(wrong, command.name).toEqual([])
    }
  })
})

// 'audio sfx make' wins over the shorter 'audio sfx', and words after the name come back
// untouched. A group word alone, a capital letter, an inherited object member and no words at all
// find nothing.
it.each<[string[], string | undefined, string[]]>([
  [['audio', 'sfx', 'make'], 'audio sfx make', []],
  [['audio', 'sfx', '--sound-id', 'a'], 'audio sfx', ['--sound-id', 'a']],
  [['render', 'film'], 'render', ['film']],
  [['track', 'camera'], undefined, []],
  [['Clip', 'move'], undefined, []],
  [['constructor'], undefined, []],
  [[], undefined, []],
])('finds the longest name in %j', (words, name, rest) => {
  const found = findCommand(words)
  expect(found?.command.name).toBe(name)
  expect(found?.rest ?? []).toEqual(rest)
})

// What the command fixes beats the input: 'delete_clips' gives way to 'move_clip', and 'sequences:
// false' to true. The revision, override and summary move out beside the operations, while the
// other fields stay inside. A summary that is given replaces the default one, and a field such as
// actorId can be nested under a parent.
it.each<[string, Record<string, unknown>, ToolName, Record<string, unknown>]>([
  [
    'clip move',
    { itemId: 'a', atFrame: 5, type: 'delete_clips', expectedRevision: 2 },
    'edit_timeline',
    {
      expectedRevision: 2,
      summary: 'Move a clip to a frame, or to another track.',
      operations: [{ type: 'move_clip', itemId: 'a', atFrame: 5 }],
    },
  ],
  [
    '3d camera',
    { itemId: 'a', override: true, summary: 'Wider' },
    'edit_3d',
    { override: true, summary: 'Wider', operations: [{ type: 'set_camera', itemId: 'a' }] },
  ],
  ['track collapse', { trackId: 'a' }, 'edit_tracks', { operations: [{ type: 'collapse', trackId: 'a' }] }],
  ['property set', { edits: [] }, 'edit_properties', { edits: [], summary: 'Edit properties' }],
  ['sequence list', { sequences: false, offset: 5 }, 'list_compositions', { sequences: true, offset: 5 }],
  [
    'avatar make',
    { text: 'Hi', voiceId: undefined, actorId: 'a' },
    'generate_voiceover',
    { text: 'Hi', avatar: { actorId: 'a' } },
  ],
  ['plan read', {}, 'read_project', { plan: {} }],
])('%s makes its tool call of %j', (name, input, tool, args) => {
  // Strict equality also counts keys set to undefined, so this proves that the undefined voiceId
  // was dropped.
  expect(commandCall(commandNamed(name), input)).toStrictEqual({ tool, args })
})

// Names in double quotes stay as they are, since they are values to be typed. So do a tool without
// a command, a different case, and a longer word such as 'seek_to_end'.
it.each([
  ['finish_timeline takes set_keyframes.', 'quobrix finish takes quobrix keyframe set.'],
  ['import_assets, read_footage', 'quobrix media import, quobrix footage status'],
  ['`type` takes "set_masks".', '`type` takes "set_masks".'],
  ['run_script, move, Seek_to, seek_to_end', 'run_script, move, Seek_to, seek_to_end'],
])('says "%s" in command words', (text, words) => {
  expect(inCommandWords(text)).toBe(words)
})

/**
 * The assertion only quiets the compiler: a mistyped name gives undefined, and the test fails
 * where the command is used.
 */
function commandNamed(name: string) {
  return getCommands().find((command) => command.name === name)!
}
