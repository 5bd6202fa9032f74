/** The DOM types lack the permission calls; handles of private storage and of the desktop need none. */
type PickedHandle = FileSystemHandle & {
  queryPermission?(options: { mode: PermissionMode }): Promise<PermissionState>
  requestPermission?(options: { mode: PermissionMode }): Promise<PermissionState>
}

type PermissionMode = 'read' | 'readwrite'

export async function permissionOf(handle: FileSystemHandle, mode: PermissionMode): Promise<PermissionState> {
  return (await (handle as PickedHandle).queryPermission?.({ mode })) ?? 'granted'
}

/** Asks the person when the browser has forgotten the permission, so it runs in answer to a click. */
export async function requestPermission(
  handle: FileSystemHandle,
  mode: PermissionMode,
): Promise<PermissionState> {
  const known = await permissionOf(handle, mode)
  if (known === 'granted') return known
  return (await (handle as PickedHandle).requestPermission?.({ mode })) ?? 'denied'
}
