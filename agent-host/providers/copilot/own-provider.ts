/** A model service of the person's own, which Copilot uses instead of their account. */
export interface OwnProvider {
  model: string
  /** As the client library takes it. */
  provider: object
}

/** The variables are those of Copilot itself, which reads them only in a terminal. */
export function ownProvider(env: NodeJS.ProcessEnv = process.env): OwnProvider | undefined {
  const { COPILOT_PROVIDER_BASE_URL: baseUrl, COPILOT_MODEL: model } = env
  if (!baseUrl || !model) return undefined
  return {
    model,
    provider: {
      baseUrl,
      type: env.COPILOT_PROVIDER_TYPE,
      wireApi: env.COPILOT_PROVIDER_WIRE_API,
      apiKey: env.COPILOT_PROVIDER_API_KEY,
      bearerToken: env.COPILOT_PROVIDER_BEARER_TOKEN,
    },
  }
}
