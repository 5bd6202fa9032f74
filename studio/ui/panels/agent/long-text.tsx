import { Button } from '@/ui/kit/button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeading,
  DialogTrigger,
} from '@/ui/kit/dialog'
import { useTranslate } from '@/ui/kit/use-translate'

const MAX_LENGTH = 360
const MAX_LINES = 6

export function isLongText(text: string): boolean {
  return text.length > MAX_LENGTH || text.split('\n').length > MAX_LINES
}

/** A few lines of it, and the whole text in a dialog. */
export function LongText({ title, text }: { title: string; text: string }) {
  const translate = useTranslate()
  if (!isLongText(text)) return <p className="quobrix-agent-text">{text}</p>
  return (
    <Dialog>
      <p className="quobrix-agent-text" data-clamped="">
        {text}
      </p>
      <DialogTrigger asChild>
        <Button variant="link" size="xs">
          {translate('agentPanel.readAll')}
        </Button>
      </DialogTrigger>
      <DialogContent aria-describedby={undefined}>
        <DialogHeading title={title} />
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it. */}
        <p className="quobrix-agent-text quobrix-agent-reading" tabIndex={0}>
          {text}
        </p>
        <DialogFooter>
          <DialogClose asChild>
            <Button>{translate('agentPanel.done')}</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
