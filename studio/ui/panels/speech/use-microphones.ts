import { useEffect, useState } from 'react'

/** The browser names them once the person has allowed the microphone, which the first sound tells. */
export function useMicrophones(isHeard: boolean): MediaDeviceInfo[] {
  const [devices, setDevices] = useState<MediaDeviceInfo[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the names come with the first sound.
  useEffect(() => {
    const { mediaDevices } = navigator
    if (!mediaDevices) return
    const list = async () => {
      const found = await mediaDevices.enumerateDevices()
      setDevices(found.filter(({ kind, deviceId, label }) => kind === 'audioinput' && deviceId && label))
    }
    void list()
    mediaDevices.addEventListener('devicechange', list)
    return () => mediaDevices.removeEventListener('devicechange', list)
  }, [isHeard])
  return devices
}
