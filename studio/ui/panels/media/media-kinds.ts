/*
 * Fixes the order in which the media kinds are listed and gives each an icon; the Record type
 * makes a kind without an icon a compile error.
 */
import { AudioLines, Box, Film, Globe, Image, Sparkles } from 'lucide'
import { kindOfMimeType, type MediaKind } from '@/storage/library/media-types'
import { createIcon, type IconComponent } from '@/ui/kit/icon'

export const MEDIA_KINDS: readonly MediaKind[] = ['video', 'audio', 'image', 'lottie', 'model', 'environment']

const ICONS: Record<MediaKind, IconComponent> = {
  video: createIcon(Film, 'VideoIcon'),
  audio: createIcon(AudioLines, 'AudioIcon'),
  image: createIcon(Image, 'PictureIcon'),
  lottie: createIcon(Sparkles, 'AnimationIcon'),
  model: createIcon(Box, 'ModelIcon'),
  environment: createIcon(Globe, 'EnvironmentIcon'),
}

export function mediaIconOf(mimeType: string): IconComponent {
  // A MIME type that belongs to no kind gets the video icon.
  return ICONS[kindOfMimeType(mimeType) ?? 'video']
}
