/*
 * Prepares what the agent is told: fixed instructions for the session and a prompt for each turn.
 * The project is read through the editor and returned as JSON text, which promptFor later finds in
 * the run as its context. The read also checks that the editor offers the same tools as this host,
 * and fails if they differ.
 */
import { capabilityManifestSchema } from '@quobrix/agent-core/records'
import { getCapabilityManifest } from '@quobrix/agent-core/tools/catalogue'
import type { AgentRunRequest } from '@quobrix/desktop-bridge/agent-host-protocol'
import { newReason, TextError } from '@/base/text-error'
import type { EditorCalls, RunContext } from './contract'

/** Reads the open project before any model is asked; the result goes into the prompt. */
export async function refreshEditorContext({ signal, invoke }: EditorCalls): Promise<string> {
  signal.throwIfAborted()
  let receipt = await invoke('read_project', {}, 'quobrix:context:0')
  // Only one more try, under an id of its own; a second stale answer ends in the error below.
  if (receipt.status === 'stale') receipt = await invoke('read_project', {}, 'quobrix:context:1')
  if (receipt.status !== 'success' || typeof receipt.data !== 'object' || receipt.data === null) {
    throw new TextError(newReason('errors.contextUnread'))
  }
  // The manifest serves only the check and is kept out of the prompt.
  const { capabilityManifest, ...project } = receipt.data as Record<string, unknown>
  if (!(await isOwnManifest(capabilityManifest))) {
    throw new TextError(newReason('errors.hostOutdated'))
  }
  return JSON.stringify({ revision: receipt.revision, ...project })
}

/**
 * A manifest that does not parse leaves data undefined and gives false, not an error. The tools
 * are compared as joined text, so their order counts too: "a,b" does not match "b,a".
 */
async function isOwnManifest(given: unknown): Promise<boolean> {
  const { data } = capabilityManifestSchema.safeParse(given)
  const own = await getCapabilityManifest()
  return data?.fingerprint === own.fingerprint && data.tools.join() === own.tools.join()
}

/** What the agent is told of its place, once a session. */
export const INSTRUCTIONS = [
  'You edit a video project that is open in Quobrix Studio, beside the person who works on it.',
  'Change the project only through the command `quobrix`: `quobrix search <words>` finds commands, `quobrix <command> --help` explains one, `quobrix docs` lists guides. Each edit is one undo step.',
  'A command that answers with exit code 75 goes on in the editor: collect it with `quobrix wait <id>` and never start it again.',
  'Files that you make for the project belong in its `authoring` folder. Never write project files yourself.',
  'Look at frames after visual edits. End with one or two sentences on what changed, in words for an editor.',
].join('\n')

/** The text of a turn. A session that goes on remembers its earlier turns by itself. */
export function promptFor({ request, editorContext }: RunContext, isNewSession: boolean): string {
  // A part that does not apply comes out as false, undefined or 0, and the filter keeps only the
  // strings. Context and request are in each prompt.
  return [
    isNewSession && request.history.length > 0 && `Earlier in this conversation:\n${historyText(request)}`,
    request.outcomes?.length && `Results of earlier edits:\n${JSON.stringify(request.outcomes)}`,
    `The project as it is now:\n${editorContext}`,
    `The request:\n${request.prompt}`,
  ]
    .filter((part) => typeof part === 'string')
    .join('\n\n')
}

function historyText({ history }: AgentRunRequest): string {
  return history.map(({ role, text }) => `${role === 'user' ? 'Person' : 'You'}: ${text}`).join('\n')
}
