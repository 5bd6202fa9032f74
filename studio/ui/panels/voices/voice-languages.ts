import { VOICE_LANGUAGES } from '@/creation/generation/voices'
import { spokenLanguages } from '@/ui/shell/home/spoken-languages'

/** What the hosted voices speak, named as the person reads it. */
export function voiceLanguages(): { code: string; name: string }[] {
  const known: readonly string[] = VOICE_LANGUAGES
  return spokenLanguages().filter(({ code }) => known.includes(code))
}
