/** Every file of a scene has an address under it; the host never resolves. */
export const SCENE_BASE_URL = 'https://scene.invalid/'
