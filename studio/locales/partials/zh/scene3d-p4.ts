/**
 * Simplified Chinese text for HDRI environments and orbiting a camera around a null.
 */
export const media = { type: { environment: '环境贴图 (HDRI)' } }

export const scene3d = {
  camera: {
    rig: '绑定',
    orbitNullHint: '在目标点添加一个 3D 空对象，并将其设为摄像机的父级。旋转空对象即可环绕拍摄。',
    addOrbitNull: '添加环绕空对象',
    orbitNullRefused: '请先解除摄像机与父级的关联。',
  },
}

export default { media, scene3d }
