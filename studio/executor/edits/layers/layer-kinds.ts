import type { TimelineItem } from '@/document/records'

/** Sounds, cameras and lights have no picture that could stand in a group, or be a matte or show through one. */
export function drawsNothing({ type }: TimelineItem): boolean {
  return type === 'audio' || type === 'camera' || type === 'light'
}
