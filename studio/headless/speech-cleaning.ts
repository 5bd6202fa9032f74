/*
 * Checks the options for removing pauses and filler words from clips, then has projectEdit build
 * the request, which also reads the project and later writes it. Wrong usage fails before the
 * project is read.
 */
import { removeFillers } from '@quobrix/agent-core/tools/speech'
import type { EngineRequest } from './engine-calls'
import { CliError } from './lib/cli-error'
import { listOption, numberOption, type ParsedCommand } from './lib/engine-cli'
import { projectEdit } from './project-edits'

/** Seconds of a pause that stay on each side. */
const PAD_SECONDS = 0.1

/** What `speech clean` asks of the page; filler words are found in the stored transcripts. */
export function speechCleaning({ options }: ParsedCommand): EngineRequest {
  const itemIds = listOption(options, 'ids') ?? []
  if (itemIds.length === 0) throw new CliError('usage', 'Pass --ids <clip ids>.')
  const pause = numberOption(options, 'pauses')
  const { fillers } = options
  // Compared with undefined, so a pause of 0 still counts as given.
  if (pause === undefined && fillers === undefined) {
    throw new CliError('usage', 'Pass --pauses <seconds>, --fillers <preset>, or both.')
  }
  if (fillers !== undefined && !removeFillers.schema.shape.preset.safeParse(fillers).success) {
    throw new CliError('usage', '--fillers is conservative, balanced or aggressive.')
  }
  const milliseconds = (seconds: number) => Math.round(seconds * 1000)
  // What wasn't asked for is left out altogether. With --pauses 0.6 and no --pad, pauses becomes
  // 600 ms of silence and 100 ms of padding.
  const input = {
    itemIds,
    ...(pause !== undefined && {
      pauses: {
        minSilenceMs: milliseconds(pause),
        paddingMs: milliseconds(numberOption(options, 'pad', PAD_SECONDS)),
      },
    }),
    ...(fillers !== undefined && { fillers }),
  }
  // These ids come from the page's answer and are not the ones that were passed in.
  return projectEdit(options, input, ({ removed, seconds, itemIds: pieces }) => ({
    removed,
    seconds,
    itemIds: pieces,
  }))
}
