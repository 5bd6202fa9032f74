import type { ItemType } from '@/document/records'

/** What a clip has room for; several at once. */
export const CLIP_DETAILS = { picture: 1, syncBadge: 2, linkIcon: 4, label: 8, badges: 16 } as const

const NARROWEST_PICTURE_PX: Partial<Record<ItemType, number>> = {
  video: 24,
  audio: 12,
  image: 24,
  composition: 24,
  graphic: 32,
  subtitle: 24,
}
const GAP_PX = 4
const LINK_ICON_PX = 12
const NARROWEST_LABEL_PX = 20
/** Beside a label that still says something. */
const BADGES_FROM_PX = 72
/** In sync: a linked clip shows its sign before its label. */
const LINK_ICON_FROM_PX = 28
const LABEL_FROM_PX = { linked: 44, alone: 24 }

export function clipDetails({
  width,
  type,
  isLinked,
  syncBadgeWidth,
}: {
  width: number
  type: ItemType
  isLinked: boolean
  /** Null while the clip is in step with its companions. */
  syncBadgeWidth: number | null
}): number {
  const { picture, syncBadge, linkIcon, label, badges } = CLIP_DETAILS
  const shown = (detail: number, from: number) => (width >= from ? detail : 0)
  const body = (hasRoomForPicture(type, width) ? picture : 0) | shown(badges, BADGES_FROM_PX)
  if (syncBadgeWidth === null) {
    const icon = isLinked ? shown(linkIcon, LINK_ICON_FROM_PX) : 0
    return body | icon | shown(label, isLinked ? LABEL_FROM_PX.linked : LABEL_FROM_PX.alone)
  }
  const iconEnd = syncBadgeWidth + GAP_PX + LINK_ICON_PX
  return (
    body |
    shown(syncBadge, syncBadgeWidth) |
    shown(linkIcon, iconEnd) |
    shown(label, iconEnd + GAP_PX + NARROWEST_LABEL_PX)
  )
}

/** px */
export function hasRoomForPicture(type: ItemType, width: number): boolean {
  return width >= (NARROWEST_PICTURE_PX[type] ?? Number.POSITIVE_INFINITY)
}
