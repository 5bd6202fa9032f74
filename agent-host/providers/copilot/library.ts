/*
 * Loads the Copilot client library from a path known only at run time, and describes by hand the
 * small part of it that is used here. One function builds a client for an installed Copilot, which
 * the caller still has to start and stop. The other turns the library's model list into the app's
 * own, leaving out disabled models and unknown efforts.
 */
import { pathToFileURL } from 'node:url'
import { effortIdSchema, type ModelInfo, modelListSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'

/** What we use of `@github/copilot-sdk`, which drives an installed Copilot. */
interface CopilotLibrary {
  /**
   * Options are typed loosely as `object`, so the compiler won't notice a misspelled option.
   */
  CopilotClient: new (options: object) => CopilotClient
  RuntimeConnection: { forStdio(runtime: { path: string }): object }
}

export interface CopilotClient {
  start(): Promise<void>
  ping(): Promise<unknown>
  getStatus(): Promise<{ version: string }>
  getAuthStatus(): Promise<{ isAuthenticated: boolean }>
  listModels(): Promise<unknown>
  createSession(config: object): Promise<CopilotSession>
  deleteSession(id: string): Promise<void>
  /** The errors on the way. */
  stop(): Promise<readonly unknown[]>
  forceStop(): Promise<void>
}

export interface CopilotSession {
  setModel(model: string, options: { reasoningEffort?: string }): Promise<void>
  /** Settles once the message is taken; an immediate one comes between the steps of the turn. */
  send(message: { prompt: string; mode?: 'immediate' }): Promise<unknown>
  abort(): Promise<void>
  disconnect(): Promise<void>
  rpc: {
    plan: { readSqlTodos(): Promise<unknown> }
    options: { update(options: object): Promise<unknown> }
  }
}

export interface CopilotRuntimeChoice {
  executable: string
  /** The client library. */
  sdkPath: string
}

export async function createCopilotClient(
  { executable, sdkPath }: CopilotRuntimeChoice,
  workingDirectory: string,
  profile: string,
  environment: Record<string, string>,
): Promise<CopilotClient> {
  // A file URL is needed because `import` would read the drive letter of a Windows path as a
  // scheme. The type is taken on trust: nothing checks at run time that the module has this shape.
  const library: CopilotLibrary = await import(/* @vite-ignore */ pathToFileURL(sdkPath).href)
  return new library.CopilotClient({
    mode: 'copilot-cli',
    connection: library.RuntimeConnection.forStdio({ path: executable }),
    workingDirectory,
    baseDirectory: profile,
    env: { ...environment, COPILOT_CLI_ENABLED_FEATURE_FLAGS: 'SANDBOX' },
    logLevel: 'none',
    clientInfo: { applicationName: 'Quobrix Studio' },
  })
}

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max']

/**
 * A list of more than 300 models fails as a whole; it is not cut short.
 */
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
  // A model without a policy stays in the list.
  const models = modelsSchema.parse(list).filter(({ policy }) => policy?.state !== 'disabled')
  // The result is checked once more against the schema of the protocol, and a misfit throws.
  // `discoverCopilot` then reports Copilot as unavailable.
  return modelListSchema.parse(
    models.map(({ id, name, supportedReasoningEfforts = [], defaultReasoningEffort }) => {
      // Unknown efforts are dropped singly, so the model itself survives: `low`, `none`, `high`
      // leaves `low` and `high`.
      const reasoningEfforts = supportedReasoningEfforts.filter(
        (effort) => EFFORTS.includes(effort) && effortIdSchema.safeParse(effort).success,
      )
      // A default that the filter removed must not be named, or it would point to an effort
      // missing from the list.
      const hasDefault = defaultReasoningEffort && reasoningEfforts.includes(defaultReasoningEffort)
      return {
        id,
        label: name,
        description: '',
        isDefault: false,
        reasoningEfforts,
        reasoningEffortsKnown: true,
        ...(hasDefault && { defaultReasoningEffort }),
      }
    }),
  )
}
