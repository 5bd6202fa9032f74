import type { ReactNode } from 'react'
import { runAfterClosing } from '@/base/late-views'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { NumberField } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import './key-dialog.css'

interface KeyDialogProps {
  title: string
  children: ReactNode
  onApply(): void
  onClose(): void
}

/** A few numbers for the selected keys. */
export function KeyDialog({ title, children, onApply, onClose }: KeyDialogProps) {
  const translate = useTranslate()
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className="quobrix-key-dialog" aria-describedby={undefined}>
        <form
          onSubmit={(event) => {
            event.preventDefault()
            onClose()
            runAfterClosing(onApply)
          }}
        >
          <DialogHeading title={title} />
          {children}
          <DialogFooter>
            <Button variant="outline" onClick={onClose}>
              {translate('common.cancel')}
            </Button>
            <Button type="submit">{translate('common.apply')}</Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}

interface KeyDialogNumberProps {
  label: string
  value: number
  min?: number
  max?: number
  step?: number
  unit?: string
  onChange(value: number): void
}

export function KeyDialogNumber({ label, onChange, ...field }: KeyDialogNumberProps) {
  return (
    <div className="quobrix-key-dialog-row">
      <span>{label}</span>
      <NumberField label={label} {...field} onLiveChange={onChange} onCommit={onChange} onCancel={() => {}} />
    </div>
  )
}
