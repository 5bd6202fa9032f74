/*
 * Gives the series dialogs one common form with a heading, the caller's fields, an optional
 * complaint and two buttons. It holds no state: the caller says through the props whether
 * submitting is possible and whether work is running, and closes the dialog by no longer rendering
 * it.
 */
import { LoaderCircle } from 'lucide'
import type { ReactNode } from 'react'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './series-form-dialog.css'

const BusyIcon = createIcon(LoaderCircle, 'BusyIcon')

interface SeriesFormDialogProps {
  title: string
  description: string
  /** What the submitting button says. */
  action: string
  /** Shown above the buttons. */
  complaint: string | null
  /**
   * When false it blocks submitting but not Cancel.
   */
  isPossible: boolean
  isBusy: boolean
  /** The work can be left while it runs. */
  canLeave?: boolean
  onSubmit(): void
  onClose(): void
  children?: ReactNode
}

export function SeriesFormDialog(props: SeriesFormDialogProps) {
  const { title, description, action, complaint, isPossible, isBusy, canLeave = false } = props
  const translate = useTranslate()
  // While held, neither Cancel nor the dialog's own ways of closing have an effect.
  const isHeld = isBusy && !canLeave
  // Hands no promise back, so the form's action ends at once and the running state comes from
  // `isBusy` alone.
  const submit = () => {
    // Repeats the condition of the button, so the rule holds however the form comes to be
    // submitted.
    if (isPossible && !isBusy) props.onSubmit()
  }
  return (
    <Dialog open onOpenChange={(open) => !open && !isHeld && props.onClose()}>
      <DialogContent>
        <form action={submit} className="quobrix-form">
          <DialogHeading title={title} description={description} />
          {props.children}
          {complaint && (
            <p className="quobrix-series-complaint" role="alert">
              {complaint}
            </p>
          )}
          <DialogFooter>
            <Button variant="secondary" disabled={isHeld} onClick={props.onClose}>
              {translate('common.cancel')}
            </Button>
            <Button type="submit" disabled={!isPossible || isBusy}>
              {isBusy && <BusyIcon className="quobrix-spinning" />}
              {action}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
