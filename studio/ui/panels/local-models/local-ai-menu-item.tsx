/*
 * Draws the menu item that opens the setup of the local models, with another title and a spinner
 * while a download runs. It reads only whether the phase is downloading, not how far the download
 * has come.
 */
import { LoaderCircle } from 'lucide'
import { useStore } from '@/base/use-store'
import { LocalModelSetupStore, openLocalModelSetup } from '@/local-ai/models/setup'
import { DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

const SpinnerIcon = createIcon(LoaderCircle, 'SpinnerIcon')

export function LocalAiMenuItem() {
  const translate = useTranslate()
  const isDownloading = useStore(LocalModelSetupStore, ({ phase }) => phase === 'downloading')
  return (
    <DropdownMenuItem onSelect={openLocalModelSetup}>
      {translate(isDownloading ? 'localModels.downloadingTitle' : 'localModels.title')}
      {isDownloading && <SpinnerIcon className="quobrix-spinning" />}
    </DropdownMenuItem>
  )
}
