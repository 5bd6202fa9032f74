/*
 * Builds the host through which the shared commands work on a project file. Tool calls go to
 * answerCall and come back wrapped in a receipt, while engine commands, guides and pictures go to
 * their own modules. The call counter belongs to one host, so callIds count up from headless-1 for
 * as long as it lives.
 */
import { readFile } from 'node:fs/promises'
import type { CommandLineHost } from '@quobrix/agent-core/commands/host'
import { EDITOR_API_VERSION, type ToolReceipt } from '@quobrix/agent-core/records'
import type { EngineOptions } from './engine-options'
import { readGuide } from './guides'
import { makePictureFolder, savePictures } from './picture-folder'
import { settings } from './settings'

/** Answers the agent's tools on a project file, through the engine. */
export function headlessHost(engine: EngineOptions): CommandLineHost {
  let calls = 0
  return {
    async call(tool, args, sequence) {
      calls++
      // Loaded at the first tool call, so showing a guide doesn't pull in the tool code.
      const { answerCall } = await import('./headless-calls')
      const outcome = await answerCall(tool, args, sequence, engine)
      // The outcome is spread last so that its changedItemIds replace the empty default.
      const receipt: ToolReceipt = {
        version: EDITOR_API_VERSION,
        runId: 'headless',
        callId: `headless-${calls}`,
        tool,
        revision: 0,
        changedItemIds: [],
        ...outcome,
      }
      return { receipt }
    },
    engine: async (words, args) => (await import('./engine-command')).runEngineCommand(words, args, engine),
    readFile: (path) => readFile(path, 'utf8'),
    takesOutsideFiles: true,
    docs: (topic) => readGuide(settings.skillPack, topic),
    saveImages: (receipt) => savePictures(makePictureFolder(), receipt),
    ...(settings.toolbelt && { toolbelt: settings.toolbelt.command }),
  }
}
