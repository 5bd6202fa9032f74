/*
 * Turns named arguments into a command line for the engine and runs it. The command's definition
 * decides which of them become positional words, in its declared order; the others become options,
 * followed by those of the engine. The answer keeps its exit code, and an error on the way becomes
 * a failed result.
 */
import { kebabCase } from '@quobrix/agent-core/commands/flags'
import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import { HELP_WORDS, resolveCommand } from '@/headless/lib/engine-cli'
import { runEngine } from './engine-line'
import { ENGINE_WORD, type EngineOptions, optionArgv } from './engine-options'
import { failedCommand } from './failed-command'

/** Runs an engine command whose arguments came by name, on the project and the library of the caller. */
export async function runEngineCommand(
  words: readonly string[],
  args: Readonly<Record<string, unknown>>,
  { project, ...engine }: EngineOptions,
): Promise<CommandLineResult> {
  try {
    if (HELP_WORDS.includes(words[0] ?? 'help')) return await answerOf(words)
    const { command, rest } = resolveCommand(words)
    const takes = (option: string) => command.options.includes(option)
    // A command that can edit in place does so unless the caller names an `out`.
    const isPlaced = !takes('in-place') || args.out !== undefined
    // Later entries win, so a `project` or `inPlace` among the arguments replaces the one set
    // here.
    const named = new Map(Object.entries({ project, ...(isPlaced ? {} : { inPlace: true }), ...args }))
    const positional = command.args.flatMap((name) => {
      const value = named.get(name)
      // Removed once used, or the value would be given a second time as an option.
      named.delete(name)
      return value === undefined ? [] : wordOf(value)
    })
    if (!takes('project')) named.delete('project')
    // `{ frames: 3, loop: true, mute: false }` becomes `--frames 3 --loop`.
    const options = [...named].flatMap(([name, value]) => {
      if (value === undefined || value === false) return []
      return value === true ? [`--${kebabCase(name)}`] : [`--${kebabCase(name)}`, wordOf(value)]
    })
    const line = [...command.name.split(' '), ...rest, ...positional, ...options, ...optionArgv(engine)]
    // Without the await a rejected run would leave this try, and failedCommand would not see its
    // error.
    return await answerOf(line)
  } catch (error) {
    return failedCommand([ENGINE_WORD, ...words], error)
  }
}

async function answerOf(line: readonly string[]): Promise<CommandLineResult> {
  const { exitCode, text } = await runEngine(line)
  return { exit: exitCode, text: text.trimEnd() }
}

function wordOf(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
