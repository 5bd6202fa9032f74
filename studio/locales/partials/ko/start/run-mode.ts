/**
 * Korean text for the run modes ask, plan and auto, and for full access. Auto has two descriptions
 * because the rule differs: normally it asks before deleting or overwriting files, but with full
 * access the agent's own tools don't ask. Paid steps ask first in either case.
 */
export default {
  runMode: {
    label: '실행 모드: {{mode}}',
    heading: '실행 방식',
    ask: '확인',
    askDescription: '편집하거나 가져오거나 크레딧을 쓸 때마다 먼저 묻습니다.',
    plan: '플랜',
    planDescription: '필요한 크레딧과 함께 플랜을 보여 주고, 승인하면 제작합니다.',
    auto: '자동',
    autoDescription:
      '처음부터 끝까지 자동으로 실행합니다. 편집은 실행 취소할 수 있고, 파일을 삭제하거나 덮어쓸 때는 먼저 묻습니다.',
    autoFullAccessDescription:
      '전체 액세스로 처음부터 끝까지 실행합니다. 에이전트의 자체 도구는 삭제를 포함해 묻지 않고 작동합니다.',
    footer: '유료 단계는 항상 먼저 묻습니다. 전체 액세스는 ‘설정 › 에이전트’에 있습니다.',
    fullAccess: '전체 액세스',
    fullAccessSettingDescription:
      '자동 모드에서 에이전트의 자체 도구가 삭제를 포함해 묻지 않고 작동합니다. 파일을 직접 변경한 내용은 실행 취소할 수 없습니다. 유료 단계는 계속 먼저 묻습니다.',
    fullAccessConfirmTitle: '전체 액세스를 켤까요?',
    fullAccessConfirmDescription:
      '에이전트가 내 계정으로 명령을 실행하고, 파일을 변경하거나 삭제하고, 네트워크나 연결된 서비스를 묻지 않고 사용할 수 있습니다. 파일을 직접 변경한 내용은 타임라인의 실행 취소로 되돌릴 수 없습니다. 유료 단계는 계속 먼저 묻습니다.',
    keepFullAccess: '새 채팅에도 사용',
    fullAccessConfirm: '전체 액세스 켜기',
    cancel: '취소',
    approveAndBuild: '승인하고 제작',
  },
}
