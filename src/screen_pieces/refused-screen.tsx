import { CenteredNotice, Screen } from 'kovani_mobile_ui';

/** Stands for a screen until it has been read, and in its place when it can't be had. */
export const RefusedScreen = ({ title = '', refusal }: { title?: string; refusal: string | undefined }) => (
  <Screen title={title} fixed>
    {refusal && <CenteredNotice>{refusal}</CenteredNotice>}
  </Screen>
);
