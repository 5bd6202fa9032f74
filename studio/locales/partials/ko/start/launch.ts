/**
 * Korean text that announces the editor is ready to open.
 */
export default {
  launch: {
    editorReady: '편집기가 준비되었습니다',
    open: '열기',
    openTitle: '지금 편집기 열기',
    foldAssistant: '어시스턴트 접기',
  },
}
