import { createStore } from '@/base/store'
import { useStore } from '@/base/use-store'
import type { TimelineItem } from '@/document/records'
import { lazyPart } from '@/ui/kit/lazy-part'

interface SpeechDialogState {
  isOpen: boolean
  /** The layer whose words are read, and under which the voice goes. */
  clip: TimelineItem | null
}

const SpeechForm = lazyPart(async () => (await import('./speech-form')).default)

const SpeechDialogStore = createStore<SpeechDialogState>(() => ({ isOpen: false, clip: null }))

export function openSpeechDialog(clip: TimelineItem | null = null): void {
  SpeechDialogStore.setState({ isOpen: true, clip })
}

/** The person writes what a voice of this device says, and puts it on the timeline. */
export function SpeechDialog() {
  const { isOpen, clip } = useStore(SpeechDialogStore, (state) => state)
  return (
    isOpen && (
      <SpeechForm clip={clip} onClose={() => SpeechDialogStore.setState({ isOpen: false, clip: null })} />
    )
  )
}
