import { useStore } from '@/base/use-store'
import { LocalModelSetupStore } from '@/local-ai/models/setup'
import { lazyPart } from '@/ui/kit/lazy-part'

const SetupDialog = lazyPart(async () => (await import('./setup-dialog')).default)

/** The setup of the models, while something asks for it. */
export function LocalModelSetup() {
  const isOpen = useStore(LocalModelSetupStore, ({ open }) => open)
  return isOpen && <SetupDialog />
}
