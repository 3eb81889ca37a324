/*
 * Shows photo bytes through a temporary object URL, and swaps the image for an icon once the
 * browser fails to load it.
 */
import BrokenImage from '@mui/icons-material/BrokenImageOutlined';
import Box from '@mui/material/Box';
import type { SxProps } from '@mui/material/styles';
import { useEffect, useState } from 'react';

interface PhotoPictureProps {
  photo: Uint8Array;
  alt: string;
  sx?: SxProps;
}

/** A photo from its bytes, or a sign in its place when they aren't a picture. */
export function PhotoPicture({ photo, alt, sx }: PhotoPictureProps) {
  const [address, setAddress] = useState<string>();
  const [isBroken, setBroken] = useState(false);
  // Bytes are compared by identity. Each new array gets a fresh address and another try after a
  // broken one; the cleanup frees the old blob, which would otherwise stay in memory.
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([photo as BlobPart]));
    setAddress(made);
    setBroken(false);
    return () => URL.revokeObjectURL(made);
  }, [photo]);

  if (isBroken) return <BrokenImage titleAccess={alt} color="disabled" />;
  return <Box component="img" src={address} alt={alt} onError={() => setBroken(true)} draggable={false} sx={sx} />;
}
