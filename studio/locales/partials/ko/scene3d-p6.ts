/**
 * Korean texts for the 3D view, its gizmo and camera tools, and extrusion. The triangle texts
 * print {{triangles}} rather than {{count}}, so a number passed as count alone would not appear.
 * rotation and orientation are two different values that turning can change.
 */
export const scene3d = {
  view: { camera: '활성 카메라', top: '위', front: '앞', left: '왼쪽', custom: '사용자 정의 보기' },
  toolbar: { label: '3D 보기', view: '보기', frameSelected: '선택 항목을 화면에 맞추기' },
  gizmo: {
    move: '이동',
    rotate: '회전',
    scale: '스케일',
    options: '축과 회전',
    axes: '축',
    localAxes: '로컬',
    worldAxes: '월드',
    turnInto: '회전할 때 바뀌는 값',
    rotation: '회전',
    orientation: '방향',
  },
  tool: {
    orbit: '궤도',
    pan: '팬',
    dolly: '돌리',
    needsCamera: '보기를 움직이려면 카메라를 추가하세요',
  },
  library: {
    triangles_one: '삼각형 {{triangles}}개',
    triangles_other: '삼각형 {{triangles}}개',
    trianglesFull_one: '삼각형 {{triangles}}개',
    trianglesFull_other: '삼각형 {{triangles}}개',
  },
  create: {
    extrude: '돌출',
    extrudeHint: '선택한 텍스트와 도형에 두께를 더해 3D로 만듭니다.',
  },
}

export default { scene3d }
