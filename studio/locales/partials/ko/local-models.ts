/**
 * Korean texts for AI models that run on the device, covering download, loading and removal. The
 * description says edits never leave the device. Both download and remove show {{size}}, which
 * must arrive with its unit, as the texts add none.
 */
export default {
  localModels: {
    title: '로컬 AI',
    downloadingTitle: 'AI 다운로드 중',
    description:
      '이 모델들은 이 기기에서 푸티지를 설명하고 찾아 줍니다. 편집 내용은 기기 밖으로 나가지 않습니다.',
    models: {
      lfm: {
        label: '비디오 이해',
        purpose: '샘플 프레임 설명',
      },
      clip: {
        label: '시각 검색',
        purpose: '관련 푸티지 찾기',
      },
      minilm: {
        label: '텍스트 검색',
        purpose: '관련 설명 찾기',
      },
    },
    ready: '준비됨',
    checking: '확인 중…',
    download: '{{size}} 다운로드',
    remove: '{{size}} 삭제',
    stop: '중지',
    hide: '백그라운드에서 계속',
    done: '완료',
    automatic: '새 푸티지를 자동으로 설명',
    loaded: '로드된 모델',
    unload: '{{name}} 언로드',
    unloadAll: '모두 언로드',
    states: {
      loading: '로드 중',
      downloading: '다운로드 중',
      preparing: '준비 중',
      ready: '준비됨',
      running: '실행 중',
      error: '실패',
    },
  },
}
