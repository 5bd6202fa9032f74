/*
 * Gives each type of timeline item its icon component from a fixed table.
 */
import {
  AudioLines,
  Box,
  Camera,
  Captions,
  Crosshair,
  Film,
  Image,
  Lightbulb,
  Shapes,
  Sparkles,
  SquareDashed,
  Type,
} from 'lucide'
import type { ItemType } from '@/document/records'
import { createIcon, type IconComponent } from '@/ui/kit/icon'

/**
 * Shared by the three types below that have no picture of their own.
 */
const AdjustmentIcon = createIcon(SquareDashed, 'AdjustmentIcon')

/**
 * Built once on loading, so a type keeps the same component from render to render and React does
 * not mount it anew. The Record type makes a type without an icon a compile error.
 */
const ICONS: Record<ItemType, IconComponent> = {
  video: createIcon(Film, 'VideoIcon'),
  audio: createIcon(AudioLines, 'AudioIcon'),
  image: createIcon(Image, 'PictureIcon'),
  lottie: createIcon(Sparkles, 'AnimationIcon'),
  text: createIcon(Type, 'TextIcon'),
  shape: createIcon(Shapes, 'ShapeIcon'),
  adjustment: AdjustmentIcon,
  composition: AdjustmentIcon,
  graphic: AdjustmentIcon,
  controller: createIcon(Crosshair, 'ControllerIcon'),
  subtitle: createIcon(Captions, 'CaptionsIcon'),
  camera: createIcon(Camera, 'CameraIcon'),
  light: createIcon(Lightbulb, 'LightIcon'),
  model: createIcon(Box, 'ModelIcon'),
}

export function itemTypeIcon(type: ItemType): IconComponent {
  return ICONS[type]
}
