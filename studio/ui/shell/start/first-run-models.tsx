import { useEffect } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { LocalModelSetupStore, openLocalModelSetup } from '@/local-ai/models/setup'
import { LocalModelSetup } from '@/ui/panels/local-models/local-model-setup'

/** Offers the models on the device once, when the desktop app starts for the first time. */
export default function FirstRunModels() {
  useEffect(() => {
    openLocalModelSetup()
    return LocalModelSetupStore.subscribe(({ open, phase }, previous) => {
      const isAnswered = (previous.open && !open) || phase === 'downloading'
      if (isAnswered) StudioSettingsStore.getState().setSetting('localAiSetupSeen', true)
    })
  }, [])
  return <LocalModelSetup />
}
