import { lazy, Suspense } from 'react'
import { useStore } from '@/base/use-store'
import { LocalModelSetupStore } from '@/local-ai/models/setup'

const SetupDialog = lazy(() => import('./setup-dialog'))

/** The setup of the models, while something asks for it. */
export function LocalModelSetup() {
  const isOpen = useStore(LocalModelSetupStore, ({ open }) => open)
  return (
    isOpen && (
      <Suspense>
        <SetupDialog />
      </Suspense>
    )
  )
}
