import { useEffect, useState } from 'react';
import type { ProfileIdentity } from '../../../../contract/endpoints/profiles.ts';
import { ModalButton, ModalDialog } from '../kit/dialog/ModalDialog.tsx';
import '../kit/dialog/qrDialog.css';
import { errorText } from '../requests.ts';
import { deleteProfileQrCode, fetchProfileQrCode } from '../vpn/profileRequests.ts';

interface ProfileQrDialogProps {
  identity: ProfileIdentity;
  title: string;
  onClose: () => void;
}

/** A profile's MFA enrolment code, as far as this computer keeps one. */
export function ProfileQrDialog({ identity, title, onClose }: ProfileQrDialogProps) {
  const [state, setState] = useState<'loading' | 'ready' | 'deleting'>('loading');
  /** An image address; null when none is stored. */
  const [image, setImage] = useState<string | null>(null);
  const [error, setError] = useState('');

  useEffect(() => {
    let isCurrent = true;
    const load = async () => {
      try {
        const found = await fetchProfileQrCode(identity);
        if (isCurrent) setImage(found);
      } catch (thrown) {
        if (isCurrent) setError(errorText(thrown) || 'Failed to load QR code.');
      }
      if (isCurrent) setState('ready');
    };
    void load();
    return () => {
      isCurrent = false;
    };
  }, [identity]);

  const remove = async () => {
    setState('deleting');
    try {
      await deleteProfileQrCode(identity);
      setImage(null);
    } catch (thrown) {
      setError(errorText(thrown) || 'Failed to delete QR code.');
    }
    setState('ready');
  };
  const body = () => {
    if (state === 'loading') return <p>Loading QR code...</p>;
    if (error) return <p className="qr-dialog__error">{error}</p>;
    if (!image) return <p>No QR code is currently stored for this profile.</p>;
    return <img className="qr-dialog__image" src={image} alt={`${title} QR code`} />;
  };
  const isDeleting = state === 'deleting';
  return (
    <ModalDialog
      title={title}
      closeLabel="Close QR code"
      busy={isDeleting}
      onClose={onClose}
      actions={
        <>
          <ModalButton disabled={isDeleting} onClick={onClose}>
            Close
          </ModalButton>
          {image && !error && (
            <ModalButton variant="danger" disabled={isDeleting} onClick={remove}>
              {isDeleting ? 'Deleting...' : 'Delete QR Code'}
            </ModalButton>
          )}
        </>
      }
    >
      <div className="qr-dialog__frame">{body()}</div>
    </ModalDialog>
  );
}
