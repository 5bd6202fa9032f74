import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import type { EngineOptions } from './engine-options'
import { runInService } from './service-call'

/** Runs a command line on a project file: in the render service, whose browser is warm, else in this process. */
export async function runHeadless(
  command: readonly string[],
  engine: EngineOptions,
): Promise<CommandLineResult> {
  const result = await runInService(command, engine)
  if (result) return result
  const { runHere } = await import('./run-here')
  return runHere(command, engine)
}
