import { useState } from 'react';
import { TkNotice } from '../kit/tool/Messages.tsx';
import { shownError } from '../shownError.ts';

/** For requests to the desktop, such as file dialogs. Not every desktop supports them; `notice` shows the error. */
export function useDesktop() {
  const [failure, setFailure] = useState('');
  const clear = () => setFailure('');
  return {
    /** Returns undefined if the request fails. */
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
