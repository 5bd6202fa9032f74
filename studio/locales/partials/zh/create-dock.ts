/**
 * Simplified Chinese labels for creating solids and lights in 3D.
 */
const scene3d = { create: { solids: '立体', lights: '灯光' } }

export default { scene3d }
