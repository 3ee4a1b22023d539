import { useState } from 'react';
import { TkNotice } from '../kit/tool/Messages.tsx';
import { shownError } from '../shownError.ts';

/** For what the desktop does for a tool, such as its file dialogs: not every desktop can. `notice` then says why. */
export function useDesktop() {
  const [failure, setFailure] = useState('');
  const clear = () => setFailure('');
  return {
    /** Answers nothing when it fails. */
    ask<Answer>(work: () => Promise<Answer> | undefined): Promise<Answer | undefined> {
      clear();
      return Promise.resolve(work()).catch((error) => {
        setFailure(shownError(error));
        return undefined;
      });
    },
    notice: <TkNotice onClose={clear}>{failure}</TkNotice>,
  };
}
