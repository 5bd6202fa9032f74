/*
 * Shows the shortcut settings in a dialog that fills the screen. Whether it is open is the
 * caller's state: a wish to close comes back through onOpenChange, and the caller has to pass the
 * new value in. The title and description are hidden text that names the dialog for assistive
 * technology.
 */
import { Dialog, DialogDescription, DialogTitle, FullScreenDialogContent } from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'
import { ShortcutsSettings } from '../shortcuts/shortcuts-settings'
import './shortcuts-dialog.css'

interface ShortcutsDialogProps {
  open: boolean
  onOpenChange(open: boolean): void
}

export function ShortcutsDialog({ open, onOpenChange }: ShortcutsDialogProps) {
  const translate = useTranslate()
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <FullScreenDialogContent
        className="quobrix-shortcuts-dialog"
        // A press beside it, meant for the timeline, would lose what is being changed.
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogTitle className="quobrix-hidden-text">{translate('editor.shortcutsDialog.title')}</DialogTitle>
        <DialogDescription className="quobrix-hidden-text">
          {translate('editor.shortcutsDialog.description')}
        </DialogDescription>
        <ShortcutsSettings />
      </FullScreenDialogContent>
    </Dialog>
  )
}
