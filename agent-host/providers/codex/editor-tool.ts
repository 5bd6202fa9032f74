/*
 * Describes a function tool for Codex and carries out its calls by sending the words over the
 * socket of the attachment. The result goes back as text with a success flag.
 */
import { z } from 'zod'
import { sendCommand } from '../../../cli/socket'
import type { CommandLineAttachment, RunContext } from '../contract'

/** The command `quobrix` without a shell, as not every system has the sandbox that lets a shell reach the editor. */
export const EDITOR_TOOL = {
  type: 'function',
  name: 'quobrix',
  description:
    'Runs the command `quobrix` with these words, as the shell would: ["clip", "move", "--help"]. Works where the shell can’t reach the editor.',
  inputSchema: {
    type: 'object',
    properties: { args: { type: 'array', items: { type: 'string' } } },
    required: ['args'],
    additionalProperties: false,
  },
}

const callSchema = z.object({ tool: z.string(), arguments: z.object({ args: z.array(z.string()) }) })

export async function callEditorTool(
  { cwd }: RunContext,
  attachment: CommandLineAttachment | undefined,
  params: unknown,
): Promise<object> {
  const { data: call } = callSchema.safeParse(params)
  // Malformed parameters leave `call` undefined, so they get this answer too, and nothing is
  // thrown.
  if (call?.tool !== EDITOR_TOOL.name || !attachment) return answer('There is no such tool.', false)
  const { socket, token } = attachment
  const { exit, text } = await sendCommand(socket, { v: 1, token, cwd, argv: call.arguments.args })
  // Exit code 2 gives a text that starts with "Exit code 2" and `success: false`, so the model can
  // read the output of a failed command as well.
  return answer(`Exit code ${exit}\n${text}`, exit === 0)
}

function answer(text: string, success: boolean): object {
  return { contentItems: [{ type: 'inputText', text }], success }
}
