/*
 * Stores the last choice of agent, model, effort and mode on the device, and checks it against a
 * schema when it is read back.
 */
import { providerIdSchema } from '@quobrix/desktop-bridge/agent-host-protocol'
import { z } from 'zod'
import { keepValue, storedValue } from '@/base/stored-value'

const STORAGE_KEY = 'quobrix-agent-choice'

/**
 * Each field falls back by itself: an unknown run mode becomes `auto` while the stored provider
 * stays.
 */
const choiceSchema = z.object({
  providerId: providerIdSchema.nullable().catch(null),
  modelId: z.string().nullable().catch(null),
  effort: z.string().nullable().catch(null),
  runMode: z.enum(['ask', 'plan', 'auto']).catch('auto'),
})

/** The agent and mode that the person last chose on this device. */
export type AgentChoice = z.infer<typeof choiceSchema>

const NO_CHOICE: AgentChoice = { providerId: null, modelId: null, effort: null, runMode: 'auto' }

export function readAgentChoice(): AgentChoice {
  return storedValue(STORAGE_KEY, (stored) => choiceSchema.safeParse(stored).data, NO_CHOICE)
}

export function rememberAgentChoice(choice: Partial<AgentChoice>): void {
  // Fields that are not passed keep their stored value.
  keepValue(STORAGE_KEY, { ...readAgentChoice(), ...choice })
}
