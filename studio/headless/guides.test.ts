/*
 * Holds the Markdown guides under SKILL_PACK against the product that they describe. The guides
 * are read while the tests are being collected, so that every script and command line found in
 * them becomes a test case of its own. Marked lists are rebuilt from schemas and tables and
 * compared with the file, scripts are run, a scene is parsed, and commands are looked up with
 * their flags. The functions at the end turn schemas and tables into the Markdown lines of those
 * lists.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { NESTED_LIST_FIELDS, NESTED_SETTING_FIELDS } from '@quobrix/agent-core/catalogue/property-keys'
import { findCommand } from '@quobrix/agent-core/commands/catalogue'
import { commandFlags } from '@quobrix/agent-core/commands/flags'
import { sceneFileSchema } from '@quobrix/agent-core/graphics/records'
import { describeSchema } from '@quobrix/agent-core/wording/describe-schema'
import { literalValues } from '@quobrix/agent-core/wording/schema-tree'
import { expect, it } from 'vitest'
import type { z } from 'zod'
import { EXPRESSION_NAMES } from '@/animation/drivers/expression-vocabulary'
import { listPresets } from '@/animation/presets/catalogue'
import type { PresetLibrary } from '@/animation/presets/records'
import { callSchema } from '@/creation/scripts/call-schema'
import { evaluatePlanScript } from '@/creation/scripts/evaluate-script'
import { cameraSchema, lightSchema, nodeSchema, scene3dSchema } from '@/creation/scripts/plan-schema'
import { ANIM_FUNCTIONS, SCRIPT_BUILDERS, type ScriptFunction } from '@/creation/scripts/script-functions'
import { SCENE_REFUSALS } from '@/executor/edits/scene/scene-3d-refusals'
import { HELPERS_WGSL } from '@/gpu/shaders/engine-wgsl'
import { OPEN_ENGINE_NAMES } from '@/gpu/shaders/wgsl-names'
import { parseOptions, resolveCommand, verbArgs } from './lib/engine-cli'
import { SKILL_PACK } from './paths'

/**
 * The names come back relative to SKILL_PACK, subfolders included, so they are joined to it before
 * reading.
 */
const files = readdirSync(SKILL_PACK, { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.md'))
  .map((file) => join(SKILL_PACK, file))
/**
 * A guide goes by its file name, but a SKILL.md by that of its folder: graphics/SKILL.md becomes
 * 'graphics'. The tests below find guides by these names.
 */
const guides = files.map((file): [name: string, text: string] => [
  basename(file, '.md') === 'SKILL' ? basename(join(file, '..')) : basename(file, '.md'),
  readFileSync(file, 'utf8'),
])

/** The guides' lists, made from what the product itself reads. */
const LISTS: Record<string, () => string[]> = {
  'expression names': () => [[...EXPRESSION_NAMES].map(code).join(', ')],
  'list keys': () => [
    ...Object.entries(NESTED_LIST_FIELDS).map(([list, fields]) => listLine(`${list}:0:`, fields)),
    ...Object.entries(NESTED_SETTING_FIELDS).map(([setting, fields]) => listLine(`${setting}:`, fields)),
  ],
  builders: () => functionList(SCRIPT_BUILDERS, ''),
  'anim functions': () => functionList(ANIM_FUNCTIONS, 'anim.'),
  'node options': () => optionLists(nodeSchema.options, 'kind', 'All nodes', SCRIPT_BUILDERS),
  'anim options': () => optionLists(callSchema.options, 'recipe', 'All calls', ANIM_FUNCTIONS),
  'scene options': () =>
    Object.entries({ camera: cameraSchema, light: lightSchema, scene3d: scene3dSchema }).flatMap(
      ([name, { shape }]) => [
        '',
        `${code(name)}:`,
        '',
        ...Object.keys(shape).map((key) => option(key, shape)),
      ],
    ),
  'scene fields': () => Object.keys(sceneFileSchema.shape).map((name) => option(name, sceneFileSchema.shape)),
  looks: () =>
    (['transition', 'text', 'motion'] as const).map((library) => {
      // The listed names go without the prefix 'transition:' where an id has it.
      const ids = listPresets<PresetLibrary>({ library }).map(({ id }) => id.replace('transition:', ''))
      return `- ${library}: ${ids.map(code).join(', ')}`
    }),
  '3d refusals': () => Object.entries(SCENE_REFUSALS).map(([name, reason]) => `- ${code(name)}: ${reason}`),
  'shader helpers': () =>
    [...HELPERS_WGSL.matchAll(/fn ((\w+)\(.*?\) -> \w+)/g)]
      .filter(([, , name]) => OPEN_ENGINE_NAMES.has(name!))
      .map(([, signature]) => `- ${code(signature!)}`),
}

// Everything between a marker comment and the next end marker is made anew, with the marker's text
// as the key into LISTS. A marker that LISTS doesn't know throws and fails the test. The file is
// its own snapshot, so text outside the markers can't differ.
it.each(files)('keeps the lists of %s as the product has them; -u writes them anew', async (file) => {
  const text = readFileSync(file, 'utf8').replace(
    /<!-- (.+) -->\n[\s\S]*?<!-- end -->/g,
    (_, name: string) => `<!-- ${name} -->\n${LISTS[name]!().join('\n')}\n<!-- end -->`,
  )
  await expect(text).toMatchFileSnapshot(file)
})

/**
 * A guide with three js blocks gives three cases that share its name.
 */
const scripts = guides.flatMap(([name, text]) => blocks(text, 'js').map((source) => [name, source]))

it.each(scripts)('has scripts that run: %s', async (_name, source) => {
  const canvas = { width: 1920, height: 1080, fps: 30 }
  expect(await evaluatePlanScript(source, { canvas, duration: 5 })).toMatchObject({ ok: true })
})

it('has a scene that can be placed', () => {
  // Only the first json block of the graphics guide is taken, so the whole scene has to stand
  // there. Comparing the error, not a flag, shows the schema's complaints when it fails.
  const [scene] = blocks(guides.find(([name]) => name === 'graphics')![1], 'json')
  expect(sceneFileSchema.safeParse(JSON.parse(scene!)).error).toBeUndefined()
})

/**
 * Takes what follows the program's name at the start of a line or right after a backtick, up to
 * the next backtick or the end of the line.
 */
const lines = guides.flatMap(([name, text]) =>
  [...text.matchAll(/(?:^|`)quobrix ([^`\n]+)/gm)].map(([, line]) => [name, line!.trim()]),
)

it.each(lines)('names commands and flags that exist: %s: %s', (_name, line) => {
  // Quoted values and placeholders in angle brackets shrink to one word, so that spaces in them
  // don't split: --name 'My film' gives --name and text.
  const words = line.replace(/'[^']*'|"[^"]*"|<\w+>/g, 'text').split(' ')
  const flags = words.filter((word) => word.startsWith('--')).map((word) => word.slice(2))
  if (words[0] === 'engine') {
    // This branch expects nothing explicitly: the case passes if resolving and parsing the words
    // throws no error.
    const { command, rest } = resolveCommand(words.slice(1))
    const parsed = parseOptions(command, rest)
    // Naming the verb again tells TypeScript that it is defined; the check alone doesn't narrow
    // the type of the whole command.
    if (command.verb) verbArgs({ ...command, verb: command.verb }, parsed)
  } else if (words[0] === 'docs') {
    expect(guides.map(([name]) => name)).toContain(words[1])
  } else if (words[0] !== 'check') {
    const found = findCommand(words)
    // The first word left over has to be a flag, as any other would be an argument or a subcommand
    // that the lookup did not take. With nothing left over, '--' passes. So does a command that
    // was not found, but reading its command on the next line then throws.
    expect(found?.rest[0] ?? '--').toMatch(/^--/)
    // The guide may leave flags out, but may not name one that the command lacks.
    expect(commandFlags(found!.command)).toEqual(expect.arrayContaining(flags))
  }
})

function blocks(text: string, language: string): string[] {
  // Both fences have to start a line, and the body ends at the first closing one.
  return [...text.matchAll(/^```(\w+)\n([\s\S]*?)^```/gm)].flatMap(([, kind, body]) =>
    kind === language ? [body!] : [],
  )
}

function code(text: string): string {
  return `\`${text}\``
}

function listLine(prefix: string, fields: readonly string[]): string {
  return `- ${code(prefix)} ${fields.join(', ')}`
}

function functionList(functions: Readonly<Record<string, ScriptFunction>>, prefix: string): string[] {
  return Object.entries(functions).map(
    ([name, { takes, does }]) => `- ${code(`${prefix}${name}(${takes})`)}: ${does}`,
  )
}

function option(name: string, shape: z.ZodRawShape): string {
  return `- ${code(name)}: ${describeSchema(shape[name] as z.ZodType)}`
}

/** What all have stands once, before what each has of its own; what stands before the options is none of them. */
function optionLists(
  objects: readonly z.ZodObject[],
  tag: string,
  common: string,
  functions: Readonly<Record<string, ScriptFunction>>,
): string[] {
  const [first] = objects
  const isShared = (name: string) => objects.every(({ shape }) => name in shape)
  const told = (shape: z.ZodRawShape, names: readonly string[]) => names.map((name) => option(name, shape))
  // For shapes {kind, x, size} and {kind, x, text} with the tag kind, x is shared, while size and
  // text are listed under their own headings. The tag is left out, as its values make the
  // headings. Shared options are described as the first object has them.
  const shared = Object.keys(first!.shape).filter((name) => name !== tag && isShared(name))
  return listedOnce([
    `${common}:`,
    '',
    ...told(first!.shape, shared),
    ...objects.flatMap(({ shape }) => {
      const values = literalValues(shape[tag] as z.ZodType).map(String)
      // The parameters in takes are split at the commas: for 'id, options' an option called id is
      // not listed, since it is passed by position. One object may stand for several tag values,
      // and the parameters of all their functions count.
      const before = values.flatMap((value) => functions[value]?.takes.split(', ') ?? [])
      const own = Object.keys(shape).filter((name) => !isShared(name) && !before.includes(name))
      const names = values.map(code)
      // An object with nothing of its own gets no heading.
      return own.length > 0 ? ['', `${names.join(', ')}:`, '', ...told(shape, own)] : []
    }),
  ])
}

/** A long line that stood before only names its option. */
function listedOnce(lines: readonly string[]): string[] {
  // indexOf finds the first equal line, so it is smaller than the current position only for a
  // repeat. Repeats of 200 characters or fewer stay whole. The cut at the first colon keeps the
  // option's name.
  return lines.map((line, at) =>
    line.length > 200 && lines.indexOf(line) < at ? `${line.slice(0, line.indexOf(':'))}: as above` : line,
  )
}
