import { type ReactNode, useEffect, useState } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { LocalModelSetupStore, openLocalModelSetup } from '@/local-ai/models/setup'
import { LocalModelSetup } from '@/ui/panels/local-models/local-model-setup'

/** Offers the models on the device, when the desktop app starts for the first time; then shows its children. */
export default function FirstRunModels({ children }: { children: ReactNode }) {
  const [isOver, setOver] = useState(false)
  useEffect(() => {
    openLocalModelSetup()
    return LocalModelSetupStore.subscribe(({ open, phase }) => {
      if (!open || phase === 'downloading')
        StudioSettingsStore.getState().setSetting('localAiSetupSeen', true)
      if (!open) setOver(true)
    })
  }, [])
  return isOver ? children : <LocalModelSetup />
}
