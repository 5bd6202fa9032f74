import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { NESTED_LIST_FIELDS, NESTED_SETTING_FIELDS } from '@quobrix/agent-core/catalogue/property-keys'
import { findCommand } from '@quobrix/agent-core/commands/catalogue'
import { commandFlags } from '@quobrix/agent-core/commands/flags'
import { describeSchema } from '@quobrix/agent-core/wording/describe-schema'
import { literalValues } from '@quobrix/agent-core/wording/schema-tree'
import { expect, it } from 'vitest'
import type { z } from 'zod'
import { EXPRESSION_NAMES } from '@/animation/drivers/expression-vocabulary'
import { callSchema } from '@/creation/scripts/call-schema'
import { evaluatePlanScript } from '@/creation/scripts/evaluate-script'
import { nodeSchema } from '@/creation/scripts/plan-schema'
import { SCENE_REFUSALS } from '@/executor/edits/scene/scene-3d-refusals'
import { HELPERS_WGSL } from '@/gpu/shaders/engine-wgsl'
import { OPEN_ENGINE_NAMES } from '@/gpu/shaders/wgsl-names'
import { parseOptions, resolveCommand, verbArgs } from './lib/engine-cli'
import { SKILL_PACK } from './paths'

const files = readdirSync(SKILL_PACK, { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.md'))
  .map((file) => join(SKILL_PACK, file))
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
  'node options': () => optionLists(nodeSchema.options, 'kind', 'All nodes'),
  'anim options': () => optionLists(callSchema.options, 'recipe', 'All calls'),
  '3d refusals': () => Object.entries(SCENE_REFUSALS).map(([name, reason]) => `- ${code(name)}: ${reason}`),
  'shader helpers': () =>
    [...HELPERS_WGSL.matchAll(/fn ((\w+)\(.*?\) -> \w+)/g)]
      .filter(([, , name]) => OPEN_ENGINE_NAMES.has(name!))
      .map(([, signature]) => `- ${code(signature!)}`),
}

it.each(files)('keeps the lists of %s as the product has them; -u writes them anew', async (file) => {
  const text = readFileSync(file, 'utf8').replace(
    /<!-- (.+) -->\n[\s\S]*?<!-- end -->/g,
    (_, name: string) => `<!-- ${name} -->\n${LISTS[name]!().join('\n')}\n<!-- end -->`,
  )
  await expect(text).toMatchFileSnapshot(file)
})

const scripts = guides.flatMap(([name, text]) => blocks(text, 'js').map((source) => [name, source]))

it.each(scripts)('has scripts that run: %s', async (_name, source) => {
  const canvas = { width: 1920, height: 1080, fps: 30 }
  expect(await evaluatePlanScript(source, { canvas, duration: 5 })).toMatchObject({ ok: true })
})

const lines = guides.flatMap(([name, text]) =>
  [...text.matchAll(/(?:^|`)quobrix ([^`\n]+)/gm)].map(([, line]) => [name, line!.trim()]),
)

it.each(lines)('names commands and flags that exist: %s: %s', (_name, line) => {
  const words = line.replace(/'[^']*'|"[^"]*"|<\w+>/g, 'text').split(' ')
  const flags = words.filter((word) => word.startsWith('--')).map((word) => word.slice(2))
  if (words[0] === 'engine') {
    const { command, rest } = resolveCommand(words.slice(1))
    const parsed = parseOptions(command, rest)
    if (command.verb) verbArgs({ ...command, verb: command.verb }, parsed)
  } else if (words[0] === 'docs') {
    expect(guides.map(([name]) => name)).toContain(words[1])
  } else {
    const found = findCommand(words)
    expect(found?.rest[0] ?? '--').toMatch(/^--/)
    expect(commandFlags(found!.command)).toEqual(expect.arrayContaining(flags))
  }
})

function blocks(text: string, language: string): string[] {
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

/** What all have stands once, before what each has of its own. */
function optionLists(objects: readonly z.ZodObject[], tag: string, common: string): string[] {
  const [first] = objects
  const isShared = (name: string) => objects.every(({ shape }) => name in shape)
  const told = (shape: z.ZodRawShape, names: readonly string[]) =>
    names.map((name) => `- ${code(name)}: ${describeSchema(shape[name] as z.ZodType)}`)
  const shared = Object.keys(first!.shape).filter((name) => name !== tag && isShared(name))
  return [
    `${common}:`,
    '',
    ...told(first!.shape, shared),
    ...objects.flatMap(({ shape }) => {
      const own = Object.keys(shape).filter((name) => !isShared(name))
      const names = literalValues(shape[tag] as z.ZodType).map((value) => code(String(value)))
      return own.length > 0 ? ['', `${names.join(', ')}:`, '', ...told(shape, own)] : []
    }),
  ]
}
