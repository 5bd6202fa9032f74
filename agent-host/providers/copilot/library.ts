import { pathToFileURL } from 'node:url'
import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import type { ProviderOperation } from '../../provider-approvals'
import type { TurnMessage } from '../turn'

/** What we need of the client library of the Copilot runtime. */
export interface CopilotLibrary {
  createClient(options: {
    mode: 'copilot-cli'
    /** Spoken to over standard input and output. */
    executable?: string
    cwd: string
    baseFolder: string
    env: Record<string, string>
    logging: false
    applicationName: string
  }): CopilotClient
}

export interface CopilotClient {
  start(): Promise<void>
  status(): Promise<{ version?: string }>
  signInState(): Promise<{ isSignedIn: boolean }>
  models(): Promise<unknown>
  openSession(session: {
    id: string
    instructions: string
    hear(message: TurnMessage): void
    permit(operation: ProviderOperation, callId: string): Promise<boolean>
  }): Promise<CopilotSession>
  deleteSession(id: string): Promise<void>
  /** The errors on the way. */
  stop(): Promise<readonly unknown[]>
  forceStop(): Promise<void>
}

export interface CopilotSession {
  setModel(model: string, effort: string | undefined): Promise<void>
  send(text: string): Promise<void>
  interrupt(): Promise<void>
  disconnect(): Promise<void>
}

export interface CopilotRuntimeChoice {
  executable: string
  /** The client library. */
  sdkPath: string
}

export async function createCopilotClient(
  runtime: CopilotRuntimeChoice | undefined,
  cwd: string,
  profile: string,
  environment: Record<string, string>,
): Promise<CopilotClient> {
  const library =
    runtime &&
    ((await import(/* @vite-ignore */ pathToFileURL(runtime.sdkPath).href)) as Partial<CopilotLibrary>)
  if (!library || typeof library.createClient !== 'function') {
    throw new Error('The client library of Copilot is missing.')
  }
  return library.createClient({
    ...{ mode: 'copilot-cli', executable: runtime?.executable, cwd, baseFolder: profile },
    env: { ...environment, COPILOT_CLI_ENABLED_FEATURE_FLAGS: 'SANDBOX' },
    ...{ logging: false, applicationName: 'Quobrix Studio' },
  })
}

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max']

const modelsSchema = z
  .array(
    z.object({
      id: z.string(),
      name: z.string(),
      policy: z.object({ state: z.string() }).optional(),
      supportedReasoningEfforts: z.array(z.string()).optional(),
      defaultReasoningEffort: z.string().optional(),
    }),
  )
  .max(300)

export function readCopilotModels(list: unknown): ModelInfo[] {
  const models = modelsSchema.parse(list).filter(({ policy }) => policy?.state !== 'disabled')
  return modelListSchema.parse(
    models.map(({ id, name, supportedReasoningEfforts = [], defaultReasoningEffort }) => {
      const reasoningEfforts = supportedReasoningEfforts.filter(
        (effort) => EFFORTS.includes(effort) && effortIdSchema.safeParse(effort).success,
      )
      const hasDefault = defaultReasoningEffort && reasoningEfforts.includes(defaultReasoningEffort)
      return {
        ...{
          id,
          label: name,
          description: '',
          isDefault: false,
          reasoningEfforts,
          reasoningEffortsKnown: true,
        },
        ...(hasDefault && { defaultReasoningEffort }),
      }
    }),
  )
}
