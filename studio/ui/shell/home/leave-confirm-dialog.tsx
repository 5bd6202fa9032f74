/*
 * Puts the question in `LeaveRequestStore` to the person and returns the reply through the
 * request's own `answer`. The dialog keeps no state: it is open while a request stands in the
 * store, and answering clears that request.
 */
import { useStore } from '@/base/use-store'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogTitle,
} from '@/ui/kit/alert-dialog'
import { DialogFooter, DialogHeader } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { LeaveRequestStore } from './leave-blockers'

/**
 * Keyed by the request's scope, so a new scope needs its texts here.
 */
const TEXTS = {
  project: { title: 'projectTabs.leave.title', confirm: 'projectTabs.leave.confirm' },
  sequence: { title: 'projectTabs.leave.sequenceTitle', confirm: 'projectTabs.leave.sequenceConfirm' },
  unsaved: { title: 'auth.closingErrorTitle', confirm: 'auth.leaveWithoutSaving' },
} as const

/** Tells what leaving would interrupt, and asks. */
export default function LeaveConfirmDialog() {
  const translate = useTranslate()
  const request = useStore(LeaveRequestStore, (state) => state.request)
  // Without a request the dialog is closed, and the project texts merely keep the lookups below
  // valid.
  const scope = request?.scope ?? 'project'
  // Closing without a choice, as with Escape, counts as staying. Should closing report false after
  // the confirm button has answered true, the first answer holds, since a promise settles once.
  return (
    <AlertDialog open={request !== null} onOpenChange={(open) => !open && request?.answer(false)}>
      <AlertDialogContent>
        <DialogHeader>
          <AlertDialogTitle>{translate(TEXTS[scope].title)}</AlertDialogTitle>
          <AlertDialogDescription asChild>
            <div>
              {request?.blockers.map(({ id, title, description }) => (
                <p key={id}>
                  <strong>{title}.</strong> {description}
                </p>
              ))}
              {scope !== 'unsaved' && <p>{translate('projectTabs.leave.saved')}</p>}
            </div>
          </AlertDialogDescription>
        </DialogHeader>
        <DialogFooter>
          <AlertDialogCancel>{translate('projectTabs.leave.stay')}</AlertDialogCancel>
          <AlertDialogAction onClick={() => request?.answer(true)}>
            {translate(TEXTS[scope].confirm)}
          </AlertDialogAction>
        </DialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
