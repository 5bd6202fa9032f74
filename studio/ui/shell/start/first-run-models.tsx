import { type ReactNode, useEffect } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { hasModelDigests, LOCAL_MODELS } from '@/local-ai/models/catalogue'
import { LocalModelSetupStore, openLocalModelSetup } from '@/local-ai/models/setup'
import { LocalModelSetup } from '@/ui/panels/local-models/local-model-setup'

/** What cannot be downloaded is not offered. */
const CAN_OFFER = LOCAL_MODELS.every(({ id }) => hasModelDigests(id))

/** Offers the models on the device once, when the desktop app starts for the first time; else shows its children. */
export default function FirstRunModels({ children }: { children: ReactNode }) {
  useEffect(() => {
    if (!CAN_OFFER) return
    openLocalModelSetup()
    return LocalModelSetupStore.subscribe(({ open, phase }, previous) => {
      const isAnswered = (previous.open && !open) || phase === 'downloading'
      if (isAnswered) StudioSettingsStore.getState().setSetting('localAiSetupSeen', true)
    })
  }, [])
  return CAN_OFFER ? <LocalModelSetup /> : children
}
