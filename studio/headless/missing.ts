import { CliError } from './lib/engine-cli'

/** Stands for work whose part of the studio does not come with the engine yet. */
export function missing(work: string): () => Promise<never> {
  return async () => {
    throw new CliError('engine_failed', `This version of the engine can't ${work}.`)
  }
}
