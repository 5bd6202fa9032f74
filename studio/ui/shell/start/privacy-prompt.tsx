/*
 * Shows a dialog that lists the consent categories and offers two answers, one for all of them and
 * one for none. The component has no state of its own: `answer` writes the choice to
 * `TelemetryClient`, and whatever renders the prompt has to take it away afterwards.
 */
import { createLogger } from '@/base/logger'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { CONSENT_CATEGORIES, TelemetryClient } from './telemetry-consent'
import './privacy-prompt.css'

const log = createLogger('PrivacyPrompt')

/** Asks once whether the makers may learn how the studio does; only an answer closes it. */
export default function PrivacyPrompt() {
  const translate = useTranslate()
  // `answered` is true after a refusal as well, which tells a no from a question that was never
  // put.
  const answer = (isAllowed: boolean) => {
    try {
      TelemetryClient.getState().setConsent({
        enabled: isAllowed,
        errors: isAllowed,
        agent: isAllowed,
        usage: isAllowed,
        answered: true,
      })
    } catch (error) {
      // The error ends here, so the click handler does not throw.
      log.warn('The answer could not be stored', error)
    }
  }
  // `open` is fixed and no change handler is passed, so the dialog has no other way to report that
  // somebody wants to leave it.
  return (
    <Dialog open>
      <DialogContent className="quobrix-privacy-prompt" showCloseButton={false}>
        <DialogHeading
          title={translate('privacy.prompt.title')}
          description={translate('privacy.prompt.description')}
        />
        <ul>
          {CONSENT_CATEGORIES.map((category) => (
            <li key={category}>
              <strong>{translate(`privacy.${category}`)}</strong>
              <small>{translate(`privacy.${category}Description`)}</small>
            </li>
          ))}
        </ul>
        <DialogFooter>
          <Button variant="ghost" size="sm" onClick={() => answer(false)}>
            {translate('privacy.prompt.notNow')}
          </Button>
          <Button size="sm" onClick={() => answer(true)}>
            {translate('privacy.prompt.allowAll')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
