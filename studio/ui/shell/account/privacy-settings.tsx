/*
 * Draws a switch for each consent category and writes every change back to TelemetryClient as a
 * whole consent record.
 */
import { useStore } from '@/base/use-store'
import { Switch } from '@/ui/kit/switch'
import { useTranslate } from '@/ui/kit/use-translate'
import { CONSENT_CATEGORIES, type ConsentCategory, TelemetryClient } from '../start/telemetry-consent'
import { SettingsRow } from './settings-row'

/** What may be sent to the makers, one by one. */
export function PrivacySettings() {
  const translate = useTranslate()
  const { consent, setConsent } = useStore(TelemetryClient, (state) => state)
  const allow = (category: ConsentCategory, isAllowed: boolean) => {
    // Refusing counts as an answer too.
    const next = { ...consent, [category]: isAllowed, answered: true }
    // Reads `next`, as `consent` still holds the old value: turning off the last allowed category
    // makes enabled false, turning on the first makes it true.
    setConsent({ ...next, enabled: CONSENT_CATEGORIES.some((name) => next[name]) })
  }
  return CONSENT_CATEGORIES.map((category) => (
    <SettingsRow
      key={category}
      label={translate(`privacy.${category}`)}
      description={translate(`privacy.${category}Description`)}
    >
      <Switch
        aria-label={translate(`privacy.${category}`)}
        checked={consent[category]}
        onCheckedChange={(isAllowed) => allow(category, isAllowed)}
      />
    </SettingsRow>
  ))
}
