/*
 * Draws a switch for keepFullAccess in StudioSettingsStore and puts a confirmation dialog before
 * turning it on. The switch shows the stored value, and a local flag decides whether the question
 * is open.
 */
import { useState } from 'react'
import { StudioSettingsStore } from '@/base/settings'
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/kit/dialog'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { SettingsRow } from './settings-row'

/** Whether the agent's own tools run without asking; turned on only after a second word. */
export function FullAccessSetting() {
  const translate = useTranslate()
  const { keepFullAccess, setSetting } = useStore(StudioSettingsStore, (state) => state)
  const [isAsking, setIsAsking] = useState(false)
  // The two directions differ: on opens the question and stores nothing yet, off is stored without
  // asking.
  const change = (isOn: boolean) => (isOn ? setIsAsking(true) : setSetting('keepFullAccess', false))
  // Storing comes with closing by hand, since this button is not wrapped in DialogClose as the
  // cancel button is.
  const confirm = () => {
    setSetting('keepFullAccess', true)
    setIsAsking(false)
  }
  // Cancel and dismissal both arrive as onOpenChange(false), which touches only the flag, so the
  // switch still shows off.
  return (
    <SettingsRow
      label={translate('runMode.fullAccess')}
      description={translate('runMode.fullAccessSettingDescription')}
    >
      <Switch
        aria-label={translate('runMode.fullAccess')}
        checked={keepFullAccess}
        onCheckedChange={change}
      />
      <Dialog open={isAsking} onOpenChange={setIsAsking}>
        <DialogContent showCloseButton={false}>
          <DialogHeader>
            <DialogTitle>{translate('runMode.fullAccessConfirmTitle')}</DialogTitle>
            <DialogDescription>{translate('runMode.fullAccessConfirmDescription')}</DialogDescription>
          </DialogHeader>
          <DialogFooter>
            <DialogClose asChild>
              <Button variant="secondary">{translate('runMode.cancel')}</Button>
            </DialogClose>
            <Button onClick={confirm}>{translate('runMode.fullAccessConfirm')}</Button>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </SettingsRow>
  )
}
