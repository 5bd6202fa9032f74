/*
 * Shows an icon with a translated title and hint in a box that has the status role, so that
 * assistive technology can announce it.
 */
import { Film } from 'lucide'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const MediaIcon = createIcon(Film, 'MediaIcon')

export function DropInvitation() {
  const translate = useTranslate()
  return (
    <div className="quobrix-drop-invitation" role="status" data-testid="timeline-drop-invitation">
      <MediaIcon size={20} />
      <strong>{translate('timeline.dropInvitation.title')}</strong>
      <span>{translate('timeline.dropInvitation.hint')}</span>
    </div>
  )
}
