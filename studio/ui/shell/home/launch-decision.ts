interface LaunchState {
  /** Somebody asked for the editor now. */
  asked: boolean
  /** The person is in the middle of a text on home. */
  writing: boolean
  /** The agent has begun, or waits for the person, which only the editor shows. */
  agentActive: boolean
  waitedMs: number
}

/** How long the agent may take to begin before the editor comes without it. */
export const LONGEST_WAIT_FOR_AGENT_MS = 1_200

/** Whether the editor that stands ready is shown or only offered; null waits a little longer. */
export function decideLaunch({ asked, writing, agentActive, waitedMs }: LaunchState): 'go' | 'offer' | null {
  if (asked) return 'go'
  if (writing) return 'offer'
  return agentActive || waitedMs >= LONGEST_WAIT_FOR_AGENT_MS ? 'go' : null
}
