import { notices } from '@/base/notices'
import { keepValue, storedValue } from '@/base/stored-value'
import { translate } from '@/base/translate'
import type { ConversationState } from './conversation-store'

const TOLD_KEY = 'quobrix-studio-sandbox-advice'

/** Once, when the agent asks for something that it need not ask with the right programs. */
export function adviseSandbox({ providers, providerId }: ConversationState): void {
  const provider = providers.find(({ id }) => id === providerId)
  if (!provider?.lacksSandbox || storedValue(TOLD_KEY, (told) => told === true, false)) return
  keepValue(TOLD_KEY, true)
  const title = translate('agentPanel.sandbox.title', { agent: provider.label })
  notices.info(title, { description: translate('agentPanel.sandbox.why'), isLasting: true })
}
