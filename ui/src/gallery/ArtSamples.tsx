import { BrandWordmark } from '../app/art/BrandWordmark.tsx';
import { CircuitShieldEmblem } from '../app/art/CircuitShieldEmblem.tsx';
import { ModalButton, ModalDialog } from '../app/kit/dialog/ModalDialog.tsx';
import { nothing } from './basics.ts';
import type { Words } from './words.ts';

const square = { width: 'min(45vw, 300px)', aspectRatio: 1 };

export const ArtSamples = () => (
  <div className="loading-screen" style={{ height: '100%', display: 'flex', flexWrap: 'wrap', placeContent: 'center' }}>
    <div style={{ flexBasis: '100%', padding: 24 }}>
      <style>{'.sample-bar{width:88px}.sample-wide{width:180px}'}</style>
      <BrandWordmark className="sample-bar" />
      <br />
      <BrandWordmark className="sample-wide" />
    </div>
    <div style={square}>
      <CircuitShieldEmblem />
    </div>
    <div style={square}>
      <CircuitShieldEmblem emblem="shieldCheck" maxFps={30} />
    </div>
  </div>
);

export const DialogSample = ({ words }: { words: Words }) => (
  <ModalDialog
    title={words.name}
    closeLabel="Close"
    onClose={nothing}
    place="anywhere"
    actions={
      <>
        <ModalButton>{words.other}</ModalButton>
        <ModalButton variant="primary">{words.action}</ModalButton>
      </>
    }
  >
    <p className="settings-page__modal-copy">{words.long}</p>
  </ModalDialog>
);
