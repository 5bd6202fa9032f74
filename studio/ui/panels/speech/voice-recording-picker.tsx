/*
 * Offers a button that picks one audio or video file and hands it to onPick, disabled until the
 * consent is ticked. The consent is local state, so a newly mounted picker asks for it again.
 */
import { useState } from 'react'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { pickPlainFiles } from '../media/import-media'
import { UploadConsent } from '../voices/upload-consent'

/** Asks for a recording of a voice, once the person has said that they may use it. */
export function VoiceRecordingPicker({ onPick }: { onPick(recording: File): void }) {
  const translate = useTranslate()
  const [isAllowed, setAllowed] = useState(false)
  const pick = async () => {
    // When nothing was picked, recording is undefined and onPick isn't called.
    const [recording] = await pickPlainFiles({ accept: 'audio/*,video/*', multiple: false })
    if (recording) onPick(recording)
  }
  return (
    <div className="quobrix-speech-recording">
      <p>{translate('localSpeech.recordingHint')}</p>
      <UploadConsent text={translate('voiceClone.consent')} checked={isAllowed} onChange={setAllowed} />
      <Button variant="outline" disabled={!isAllowed} onClick={pick}>
        {translate('localSpeech.chooseRecording')}
      </Button>
    </div>
  )
}
